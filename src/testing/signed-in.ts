import { afterAll, afterEach, beforeEach } from 'vitest'
import { startLocalService, type TestLocalService, testGateway, tokenOf } from '../../stand-ins/testing.ts'
import { useFreshHome } from './fresh-home.ts'

/**
 * For tests in which the user is signed in to the gateway, with a local service of their own. Call it before the modules of
 * the core are loaded, which read the gateway's address then.
 */
export async function useSignedIn() {
  const gateway = await testGateway()
  Object.assign(process.env, gateway.environment)
  useFreshHome()
  let localService: TestLocalService
  beforeEach(async () => {
    await gateway.reset()
    localService = await startLocalService({ gatewayUrl: gateway.url })
    await localService.signIn()
  })
  afterEach(async () => {
    await gateway.reset()
    await ask('DELETE', '/v1/account')
    await localService.stop()
  })
  afterAll(() => gateway.close())

  /** Asks the gateway as the user does elsewhere, or as somebody else. */
  async function ask<Answer>(
    method: string,
    path: string,
    body?: object,
    who?: Parameters<typeof tokenOf>[0],
  ): Promise<Answer> {
    const headers = { Authorization: `Bearer ${tokenOf(who)}` }
    const answer = await fetch(gateway.url + path, { method, headers, body: JSON.stringify(body) })
    return answer.json() as Promise<Answer>
  }

  return { gateway, ask, daemon: () => localService }
}
