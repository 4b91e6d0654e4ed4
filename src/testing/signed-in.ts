import { afterAll, afterEach, beforeEach } from 'vitest'
import { startLocalService, type TestLocalService, testGateway, tokenOf } from '../../stand-ins/testing.ts'
import { useFreshHome } from './fresh-home.ts'

/**
 * For tests in which the user is signed in to the gateway and has a local service. Call this before loading modules of the core,
 * since these read the gateway's address when they are loaded.
 */
export async function useSignedIn() {
  const gateway = await testGateway()
  Object.assign(process.env, gateway.environment)
  useFreshHome()
  let present: TestLocalService
  beforeEach(async () => {
    await gateway.reset()
    present = await startLocalService({ gatewayUrl: gateway.url })
    await present.signIn()
  })
  afterEach(async () => {
    await gateway.reset()
    await ask('DELETE', '/v1/account')
    await present.stop()
  })
  afterAll(() => gateway.close())

  /** Sends a request to the gateway, as if the user did so on another device, or as another user. */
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

  return { gateway, ask, localService: () => present }
}
