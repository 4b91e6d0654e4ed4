import { rmSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms, writeEndpoint } from '../../testing/local-programs.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { delay } from '../foundation/delay.ts'
import { checkLocalService } from '../service/local-service.ts'
import { runServiceStart } from '../service/service-start.ts'
import { accountDisplayName, gatewayDownload, gatewayFetch, gatewayFetchAbortable } from './gateway.ts'
import { modelFailure } from './model-failure.ts'
import { isNetworkError } from './online.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const routes = () => requests.map(({ route }) => route)

test('a refused token is renewed once', async () => {
  answer('POST /v1/auth/jwt/refresh', { body: { jwt: 'unused' } })
  answer('GET /v1/auth/jwt', { body: { jwt: 'old' } }, { body: { jwt: 'new' } })
  answer('POST /v1/things', ({ headers }) => ({ status: headers.authorization === 'Bearer new' ? 200 : 401 }))
  const init = { method: 'POST', headers: { 'X-Own': 'kept' }, body: 'things' }
  expect((await gatewayFetch('/v1/things', init)).status).toBe(200)
  expect(routes()).toEqual([
    'GET /v1/auth/jwt',
    'POST /v1/things',
    'POST /v1/auth/jwt/refresh',
    'GET /v1/auth/jwt',
    'POST /v1/things',
  ])
  expect(requests.at(-1)).toMatchObject({
    body: 'things',
    headers: { 'x-own': 'kept', 'x-ombrel-version': '1.2.3', 'x-ombrel-platform': process.platform },
  })

  answer('POST /v1/things', { status: 401 })
  for (const ask of [
    () => gatewayFetch('/v1/things', init),
    () => gatewayFetchAbortable('/v1/things', init, 1000),
  ]) {
    requests.length = 0
    expect((await ask()).status).toBe(401)
    expect(routes().filter((route) => route === 'POST /v1/things')).toHaveLength(2)
  }
})

test('a request waits while the local service is being started', async () => {
  answer('GET /v1/things', {})
  rmSync(dataPath('daemon.endpoint.json'))
  await checkLocalService()
  await expect(gatewayFetch('/v1/things')).rejects.toThrow('offline')
  void runServiceStart(() => delay(50))
  await expect(gatewayFetch('/v1/things')).rejects.toThrow('offline')
  void runServiceStart(() => delay(50).then(() => writeEndpoint()))
  await gatewayFetch('/v1/things')
  expect(requests.at(-1)!.headers.authorization).toBe('Bearer gateway-token')
})

test('a local service that waits for a slow network is not called offline', async () => {
  const { timeout } = AbortSignal
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => timeout.call(AbortSignal, ms / 20))
  answer('GET /health', {})
  answer('GET /v1/auth/jwt', () => new Promise(() => {}))
  await expect(gatewayFetch('/v1/things')).rejects.toThrow('timeout')
  vi.restoreAllMocks()
})

test('without a signed-in account, nothing is sent, and the answer is a refusal', async () => {
  answer('POST /v1/things', {})
  const init = { method: 'POST', body: 'words' }
  const asked = [
    () => gatewayFetch('/v1/things', init),
    () => gatewayFetchAbortable('/v1/things', init, 1000),
    () => gatewayDownload('/v1/things', 1000),
  ]
  for (const refused of [{ status: 401 }, { body: { jwt: '' } }, { status: 503 }]) {
    answer('GET /v1/auth/jwt', refused)
    answer('GET /v1/me', { body: { signed_in: false } })
    for (const ask of asked) expect((await ask()).status).toBe(401)
  }
  expect(routes().filter((route) => route.endsWith('/v1/things'))).toEqual([])
})

test('a token that the local service can’t get just now doesn’t look like a sign-out', async () => {
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u1' } }, { status: 503 })
  answer('GET /v1/auth/jwt', { status: 502 })
  for (const _ of ['signed in', 'unclear']) {
    const error = await gatewayFetch('/v1/things').catch((error) => error)
    expect(modelFailure(error)).toBe('network')
  }
})

test('a request ends after its time, or when its caller cancels it', async () => {
  answer('GET /slow', () => new Promise(() => {}))
  await expect(gatewayFetch('/slow', {}, 50)).rejects.toThrow('timeout')
  await expect(gatewayFetchAbortable('/slow', {}, 50)).rejects.toThrow(/^timeout$/)

  const caller = new AbortController()
  setTimeout(() => caller.abort(new Error('Cancelled.')), 50)
  await expect(gatewayFetchAbortable('/slow', {}, 5000, caller.signal)).rejects.toThrow('Cancelled.')
  await expect(gatewayFetchAbortable('/slow', {}, 5000, caller.signal)).rejects.toThrow('Cancelled.')

  answer('GET /quick', {})
  answer('GET /v1/auth/jwt', () => delay(100).then(() => ({ body: { jwt: 'late' } })))
  await expect(gatewayFetchAbortable('/quick', {}, 50)).rejects.toThrow('timeout')
})

test('a request that may take ten minutes is sent and answered like any other', async () => {
  const ask = () => gatewayFetch('/v1/slow', { method: 'POST', body: '{"a":"金"}' }, 600_000)
  answer('POST /v1/slow', { status: 401 }, { status: 429, body: 'busy' }, { status: 204 }, { cuts: true })
  const busy = await ask()
  expect([busy.status, busy.ok, await busy.text()]).toEqual([429, false, 'busy'])
  expect(requests.at(-1)).toMatchObject({
    body: '{"a":"金"}',
    headers: { authorization: 'Bearer gateway-token', 'x-ombrel-version': '1.2.3' },
  })
  expect((await ask()).status).toBe(204)
  expect(isNetworkError(await ask().catch((error) => error))).toBe(true)
})

test('a reply that stops half-way can still be cancelled', async () => {
  answer('GET /half', { body: 'Hel', neverEnds: true })
  const caller = new AbortController()
  const response = await gatewayFetchAbortable('/half', {}, 5000, caller.signal)
  const reading = response.text()
  caller.abort(new Error('Cancelled.'))
  await expect(reading).rejects.toThrow('Cancelled.')
  const read = gatewayFetchAbortable('/half', {}, 50).then((half) => half.text())
  await expect(read).rejects.toThrow('timeout')
})

test.each([
  [{ full_name: ' Kim Lee ', name: 'kl' }, 'Kim Lee'],
  [{ full_name: '  ', name: 7, user_name: '金' }, '金'],
  [{ preferred_username: '' }, ''],
  [undefined, ''],
])('the name in the token of %j is "%s"', async (profile, name) => {
  const payload = Buffer.from(JSON.stringify({ user_metadata: profile })).toString('base64url')
  answer('GET /v1/auth/jwt', { body: { jwt: `head.${payload}.signature` } })
  expect(await accountDisplayName()).toBe(name)
})

test('a download may take any time, as long as something arrives', async () => {
  answer('GET /v1/sync/audio.m4a', { body: 'slow but sound', letterMs: 20 })
  expect(await (await gatewayDownload('/v1/sync/audio.m4a', 150)).text()).toBe('slow but sound')
  answer('GET /v1/sync/audio.m4a', { body: 'half', neverEnds: true })
  await expect((await gatewayDownload('/v1/sync/audio.m4a', 150)).text()).rejects.toThrow('fell silent')
})
