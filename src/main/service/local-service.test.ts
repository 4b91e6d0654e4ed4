/*
 * Pits the client of the local service against a program that restarts, moves to another port,
 * falls silent, cuts connections or is replaced by a stranger. A test writes the endpoint file,
 * sets the answers for a route, makes a request, and then looks at the result or at how often the
 * route was requested. The endpoint and the last identity are kept in the client module between
 * calls, so many tests first call `checkLocalService`, which reads the file anew, and what one
 * step leaves there decides the next.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { expect, onTestFinished, test } from 'vitest'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { listen } from '../../testing/listen.ts'
import {
  answer,
  programsUrl,
  requests,
  useLocalPrograms,
  writeEndpoint,
} from '../../testing/local-programs.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { checkLocalService, getIdentity, localServiceFetch, wasAnswerLost } from './local-service.ts'

useFreshHome()
useLocalPrograms()

test('a local service that has restarted is called again with its new token, but only once', async () => {
  answer('POST /v1/things', ({ headers }) => ({
    status: headers.authorization === 'Bearer newer' ? 200 : 401,
  }))
  // Puts the endpoint in the cache before the file changes. The first attempt therefore goes out
  // with the former token, gets 401 and drops the cache, and the second reads "newer" from the
  // file.
  await checkLocalService()
  writeEndpoint(programsUrl, 'newer')
  expect((await localServiceFetch('/v1/things', { method: 'POST', body: 'a' })).status).toBe(200)

  // With 401 as the lasting answer, the repeat must hand its own 401 to the caller instead of
  // starting a third attempt.
  answer('POST /v1/things', { status: 401 })
  requests.length = 0
  expect((await localServiceFetch('/v1/things', { method: 'POST', body: 'a' })).status).toBe(401)
  expect(requests.map((request) => request.body)).toEqual(['a', 'a'])
})

test('a local service that has restarted is found on its new port', async () => {
  const former = createServer((_, response) => response.end())
  writeEndpoint(await listen(former))
  expect((await checkLocalService()).reachable).toBe(true)
  // Ends connections that `fetch` may have kept open, so that the next request has to open a new
  // one and fails.
  former.closeAllConnections()
  await new Promise((closed) => former.close(closed))

  // The cache still holds the closed port here. The refused connection clears it, and the second
  // attempt reads this file.
  writeEndpoint()
  answer('GET /v1/things', { body: 'here' })
  expect(await (await localServiceFetch('/v1/things')).text()).toBe('here')

  writeEndpoint('http://127.0.0.1:1')
  await checkLocalService()
  await expect(localServiceFetch('/v1/things')).rejects.toThrow(SERVICE_STATES.offline.en)
})

test('another program on the port of the local service is not mistaken for it', async () => {
  // Answers everything with status 200, so only the content type gives it away.
  const other = createServer((_, response) =>
    response.setHeader('Content-Type', 'text/html').end('<!doctype html>'),
  )
  onTestFinished(() => void other.close())
  writeEndpoint(await listen(other))
  expect(await checkLocalService()).toMatchObject({ reachable: false })
  const notes = { method: 'PUT', body: 'notes' }
  await expect(localServiceFetch('/v1/things', notes)).rejects.toThrow(SERVICE_STATES.offline.en)
  // No check is needed before the next request, since the failed one has already emptied the
  // cache.
  writeEndpoint()
  answer('PUT /v1/things', {})
  expect((await localServiceFetch('/v1/things', notes)).ok).toBe(true)
})

test('a request is not sent again when its body can be read only once, or when its caller has given up', async () => {
  await checkLocalService()
  // Drops the health request, so that the list at the end holds this test's own requests alone.
  requests.length = 0
  answer('POST /stream', { status: 401 })
  // A stream is used up by the first attempt, so the 401 is returned as it is, although the
  // endpoint would be read anew for a string.
  const body = new Blob(['once']).stream()
  const streamed = { method: 'POST', body, duplex: 'half' } as RequestInit
  expect((await localServiceFetch('/stream', streamed)).status).toBe(401)

  // This never answers. The caller's signal ends the request after 50 ms, and its error is passed
  // on without a repeat or the offline message.
  answer('GET /slow', () => new Promise(() => {}))
  await expect(localServiceFetch('/slow', { signal: AbortSignal.timeout(50) })).rejects.toThrow('timeout')
  expect(requests.map((request) => request.route)).toEqual(['POST /stream', 'GET /slow'])
})

test('after a broken connection, a request is sent again only if it does no harm to be carried out twice', async () => {
  await checkLocalService()
  // An undefined `isHarmlessTwice` leaves the choice to the method: the POST fails after 1
  // request, while the PUT takes the second answer, as does the POST that is declared harmless.
  for (const [method, isHarmlessTwice, times] of [
    ['POST', undefined, 1],
    ['POST', true, 2],
    ['PUT', undefined, 2],
  ] as const) {
    answer(`${method} /v1/things`, { cuts: true }, {})
    requests.length = 0
    const outcome = localServiceFetch('/v1/things', { method, body: 'a', isHarmlessTwice })
    if (times === 1) await expect(outcome).rejects.toSatisfy(wasAnswerLost)
    else expect((await outcome).ok).toBe(true)
    expect(requests).toHaveLength(times)
  }
})

/** Makes the runtime's own `fetch` give up on a silent server after a moment, instead of five minutes. */
async function shortenPatience(): Promise<void> {
  // The runtime sets up its dispatcher when `fetch` is first used, and the lines below need it to
  // exist.
  await (await fetch(programsUrl)).text()
  const dispatcher = Symbol.for('undici.globalDispatcher.2')
  const runtime = globalThis as unknown as Record<symbol, { constructor: new (limits: object) => never }>
  const usual = runtime[dispatcher]!
  runtime[dispatcher] = new usual.constructor({ headersTimeout: 50, bodyTimeout: 50 })
  // The dispatcher is shared by the whole process, so the short limits would otherwise reach later
  // tests.
  onTestFinished(() => void Object.assign(runtime, { [dispatcher]: usual }))
}

test('a caller with its own signal waits as long as it likes, and can read an answer while it arrives', async () => {
  // The answer is never ended, so a reader that has both pieces keeps waiting until it is aborted.
  const server = createServer((_, response) => {
    response.write('early')
    setTimeout(() => response.write('late'), 2500)
  })
  onTestFinished(() => void server.close())
  writeEndpoint(await listen(server))
  await checkLocalService()
  await shortenPatience()
  // Without a signal the request uses the runtime's `fetch` and its 50 ms limits, and fails before
  // "late" is written. The expectation is attached at once, so that the rejection is handled
  // whenever it comes.
  const givenUp = expect(localServiceFetch('/v1/slow').then((response) => response.text())).rejects.toThrow()

  const cancel = new AbortController()
  const response = await localServiceFetch('/v1/slow', { signal: cancel.signal })
  const pieces = response.body!.pipeThrough(new TextDecoderStream()).getReader()
  expect((await pieces.read()).value).toBe('early')
  expect((await pieces.read()).value).toBe('late')
  await givenUp
  cancel.abort(new Error('enough'))
  await expect(pieces.read()).rejects.toThrow('enough')
})

test('the health check says what is wrong', async () => {
  answer('GET /health', {})
  expect(await checkLocalService()).toEqual({ reachable: true, baseUrl: programsUrl, pid: 42 })
  expect(requests[0]!.headers.authorization).toBeUndefined()

  // An unhealthy service was still found, so the address and process are reported along with the
  // error.
  answer('GET /health', { status: 503 })
  expect(await checkLocalService()).toEqual({
    reachable: false,
    baseUrl: programsUrl,
    pid: 42,
    error: 'health 503',
  })

  rmSync(dataPath('daemon.endpoint.json'))
  expect(await checkLocalService()).toEqual({
    reachable: false,
    error: 'daemon not running (no endpoint file)',
  })
  await expect(localServiceFetch('/v1/me')).rejects.toThrow(SERVICE_STATES.offline.en)

  // The token lacks its quotes, so parsing fails right there, where the parser's own message would
  // quote it.
  writeFileSync(dataPath('daemon.endpoint.json'), '{"http":{"token": s3cret}}')
  expect((await checkLocalService()).error).not.toContain('s3cret')
})

test('only a clear answer of the local service means that the user is signed out', async () => {
  const kim = { signedIn: true, userId: 'u1', email: 'kim@example.com' }
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u1', email: 'kim@example.com' } })
  expect(await getIdentity()).toEqual(kim)
  // Both answers are unclear, one by its status and one by its body, so each call falls back on
  // the remembered account.
  answer('GET /v1/me', { status: 503 }, { body: 'not json' })
  expect(await getIdentity()).toEqual(kim)
  expect(await getIdentity()).toEqual(kim)

  // A 401 is a clear answer and also erases the remembered account, which is why the 503 after it
  // no longer brings the account back.
  answer('GET /v1/me', { status: 401 })
  expect(await getIdentity()).toEqual({ signedIn: false })
  answer('GET /v1/me', { status: 503 })
  expect(await getIdentity()).toEqual({ signedIn: false })
})
