/*
 * Runs sign-in and sign-out from end to end against a simulated desktop and a local HTTP server
 * that plays both the gateway and the local service. A test starts `login`, takes the port and
 * state from the link that was opened, and posts to the real loopback listener as the browser page
 * would. It then checks the result, the emitted phases, the requests that arrived and the space
 * that is open now or after a restart. The running-work flags and the list of phases outlive a
 * test, so they are reset around each one.
 */
import { writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, programsUrl, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { openSpace } from '../../testing/open-space.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { runningWork, setRunningWork } from '../foundation/running-work.ts'
import { activeSpace, linkActiveSpace, openUserSpace } from './account-space.ts'
import { login, logout, signInPhase } from './sign-in.ts'
import { spaceDir } from './space-links.ts'
import { takeAccountSwitchNotice } from './switch-notice.ts'

useFreshHome()
useLocalPrograms()

/**
 * The hook is subscribed once for the whole file, so this array is emptied in place and never
 * replaced.
 */
const phases: string[] = []
signInPhase.on((phase) => phases.push(phase))
let desk: Desk

beforeEach(() => {
  desk = createDesk()
  useDesktop(desk)
  linkActiveSpace()
  phases.length = 0
  // The local service of these tests is running already, and a restart finds no program to start.
  vi.stubEnv('OMBREL_DAEMON_BIN', dataPath('no-daemon'))
  // By default the service is healthy, accepts the session and knows kim. Tests override single
  // routes.
  answer('GET /health', {})
  answer('POST /v1/auth/session', {})
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'kim', email: 'kim@northpine.example' } })
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  // A leftover `isRelaunching` would make `actualResult` report the failures of later tests as
  // successful restarts.
  setRunningWork({ isRecording: false, isAccountUnclear: false, isRelaunching: false })
})

/** Returns the space that the next start opens. */
function spaceAfterRestart(): string {
  openUserSpace()
  return activeSpace()
}

/** Returns the sign-in page that an attempt has opened, with functions that send requests as the page does. */
async function signInPage(number = 1) {
  // `number` counts from 1 over the links opened so far. The link appears only once the listener
  // has its port, hence the wait.
  const link = new URL(await vi.waitUntil(() => desk.seat.opened[number - 1]))
  const state = link.searchParams.get('state')
  const listener = `http://127.0.0.1:${link.searchParams.get('port')}/`
  // `init` is spread last, so a test can replace POST with OPTIONS.
  const send = (init: RequestInit) => fetch(listener, { method: 'POST', ...init })
  // `fields` comes after `state`, so a test can send a foreign state.
  const post = (fields: object, headers = {}) => send({ headers, body: JSON.stringify({ state, ...fields }) })
  return { link, state, listener, send, post }
}

const sessions = () =>
  requests.filter(({ route }) => route === 'POST /v1/auth/session').map(({ body }) => JSON.parse(body))

test('a first sign-in hands the session over and keeps the work done while signed out', async () => {
  writeFileSync(`${spaceDir('local')}/note`, 'written signed out')
  const result = login()
  const page = await signInPage()
  expect(page.link.origin + page.link.pathname).toBe(`${programsUrl}/auth/cli`)
  // The empty refresh token becomes undefined and is dropped from the JSON, so the service
  // receives only `token`.
  const reply = await page.post({ token: 'secret-token', refresh_token: '' }, { Origin: programsUrl })
  expect([reply.status, await reply.json()]).toEqual([200, { ok: true }])

  expect(await result).toEqual({ ok: true })
  expect(sessions()).toEqual([{ token: 'secret-token' }])
  expect(phases).toEqual(['browser', 'settling', 'done'])
  expect(activeSpace()).toBe('kim')
  expect(takeAccountSwitchNotice()).toBeNull()
  // The listener lingers for 15 seconds after the outcome. A repeated post is answered with 204,
  // and its token is ignored.
  expect((await page.post({ token: 'again' })).status).toBe(204)
})

test('only the sign-in page of the present attempt is accepted', async () => {
  const result = login()
  const { send, post, listener } = await signInPage()
  const other = { Origin: 'https://evil.example' }
  // Each entry holds the expected status, the expected text and the request. None of these
  // requests settles the attempt, so all can go to the same listener and the sign-in can still
  // succeed afterwards. The long body is 65,535 characters plus two quotes, one byte above the
  // limit of 65,536.
  const refused: [number, string, () => Promise<Response>][] = [
    [403, '', () => post({ token: 't' }, other)],
    [403, '', () => send({ method: 'OPTIONS', headers: other })],
    [404, '', () => fetch(listener)],
    [404, '', () => fetch(`${listener}elsewhere`, { method: 'POST' })],
    [400, 'Login failed.', () => send({ body: 'not json' })],
    [400, 'Login failed.', () => send({ body: '["a list"]' })],
    [400, 'Login failed.', () => send({ body: `"${'x'.repeat(64 * 1024 - 1)}"` })],
    [
      403,
      'This sign-in link belongs to an older attempt — start again from Ombrel.',
      () => post({ state: 'older', token: 't' }),
    ],
  ]
  for (const [status, text, attempt] of refused) {
    const response = await attempt()
    expect([response.status, await response.text()]).toEqual([status, text])
  }
  const preflight = await send({ method: 'OPTIONS', headers: { Origin: programsUrl } })
  expect(preflight.status).toBe(204)
  expect(preflight.headers.get('access-control-allow-origin')).toBe(programsUrl)
  expect(preflight.headers.get('access-control-allow-private-network')).toBe('true')

  // Measures the JSON around an empty token, so that the filled body has exactly 65,536 bytes, the
  // largest size accepted.
  const room = 64 * 1024 - JSON.stringify({ state: (await signInPage()).state, token: '' }).length
  expect((await post({ token: 'x'.repeat(room) })).status).toBe(200)
  expect((await result).ok).toBe(true)
})

test('a newer attempt to sign in replaces the one that is waiting', async () => {
  const former = login()
  await signInPage()
  // The next call aborts this attempt before it gets as far as opening a page. The second link
  // therefore belongs to `latest`.
  const atOnce = login()
  const latest = login()
  expect([await former, await atOnce]).toEqual([
    { ok: false, cancelled: true },
    { ok: false, cancelled: true },
  ])
  await (await signInPage(2)).post({ token: 't' })
  expect(await latest).toEqual({ ok: true })
  // A replaced attempt returns as cancelled without emitting a phase, so the newer one isn't shown
  // as failed.
  expect(phases).not.toContain('failed')
})

test('a sign-in fails without a token, during a recording, when the session is refused, and after 15 minutes', async () => {
  answer('GET /v1/me', { status: 401 })
  const fails = async (ending: (page: Awaited<ReturnType<typeof signInPage>>) => unknown) => {
    phases.length = 0
    // Each round looks for the first link again, so the links of earlier rounds must go.
    desk.seat.opened.length = 0
    const result = login()
    await ending(await signInPage())
    const outcome = await result
    expect(phases.at(-1)).toBe('failed')
    return outcome
  }
  expect(await fails(({ post }) => post({}))).toEqual({ ok: false })

  const recordAndPost = ({ post }: Awaited<ReturnType<typeof signInPage>>) => {
    // The recording begins after `login` has made its own check, so the refusal has to come from
    // `changeAccount`, before the session is handed over.
    setRunningWork({ isRecording: true })
    return post({ token: 't' })
  }
  expect(await fails(recordAndPost)).toEqual({ ok: false, busy: true })
  expect(sessions()).toEqual([])
  setRunningWork({ isRecording: false })

  answer('POST /v1/auth/session', { status: 422 })
  expect(await fails(({ post }) => post({ token: 't' }))).toEqual({ ok: false })

  // Only `setTimeout` is faked, since the listener needs the real event loop to start.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const result = login()
  await vi.advanceTimersByTimeAsync(0)
  // Lets the listener start and set its timeout before the clock moves. A timeout set later would
  // count from the later time.
  await new Promise(setImmediate)
  await vi.advanceTimersByTimeAsync(15 * 60_000)
  expect(await result).toEqual({ ok: false })
  expect(activeSpace()).toBe('local')
})

test('signing in to another account restarts Ombrel with the data of that account', async () => {
  openSpace('lee')
  const mayRecord: boolean[] = []
  answer('POST /v1/auth/session', () => {
    // Notes, at the moment the session arrives, whether an account change is already marked as
    // under way.
    mayRecord.push(!runningWork.isAccountChanging)
    return {}
  })
  const result = login()
  await (await signInPage()).post({ token: 't' })
  expect(await result).toEqual({ ok: true, relaunching: true })
  expect(mayRecord).toEqual([false])
  // Until the restart, running work still writes to the data of the former account.
  expect([activeSpace(), spaceAfterRestart()]).toEqual(['lee', 'kim'])
  expect(takeAccountSwitchNotice()).toBe(
    'Signed in as kim@northpine.example — your notes from the previous account stay put and come back when you sign in there again.',
  )
  await vi.waitUntil(() => desk.seat.ending())
  expect(desk.seat.ending()).toEqual({ exitCode: 0, startsAgain: true })

  answer('GET /v1/me', { body: { signed_in: true, user_id: 'ann' } })
  // With a file at this path, `layLinks` can't create the folders below it. `actualResult` still
  // reports a restart whenever `isRelaunching` is set, even if the attempt itself failed.
  writeFileSync(spaceDir('ann'), 'a file where the folder belongs')
  const again = login()
  await (await signInPage(2)).post({ token: 't' })
  expect(await again).toEqual({ ok: true, relaunching: true })
})

test('when the local service does not come back after a sign-in, Ombrel restarts and opens no account yet', async () => {
  answer('GET /v1/me', { status: 503 })
  const result = login()
  await (await signInPage()).post({ token: 't' })
  let isOver = false
  // The loop below has to know when the sign-in is over without awaiting it, because the sign-in
  // waits for the clock that the loop moves.
  void result.then(() => {
    isOver = true
  })
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  while (!isOver) {
    // Moves the clock by one poll interval, then lets real network answers arrive.
    // `whoHasSignedIn` gives up after at most 80 polls.
    await vi.advanceTimersByTimeAsync(250)
    await new Promise(setImmediate)
  }
  expect(await result).toEqual({ ok: true, relaunching: true })
  // `startSession` relaunches without entering a space, since it never learned whose session it
  // is.
  expect(spaceAfterRestart()).toBe('local')
})

test('signing out signs out every stored account and closes the data', async () => {
  openSpace('kim')
  // The answers are used in turn. Only the first count, 2, goes into the notice, and the 0 ends
  // the loop after three requests.
  answer(
    'POST /v1/auth/logout',
    { body: { accounts: 2 } },
    { body: { accounts: 1 } },
    { body: { accounts: 0 } },
  )
  expect(await logout()).toEqual({ ok: true, relaunching: true })
  expect(requests.filter(({ route }) => route === 'POST /v1/auth/logout')).toHaveLength(3)
  expect(desk.seat.notices()[0]).toMatchObject({
    title: 'Signed out',
    body: 'The 2 other accounts stored on this Mac were signed out too — whoever uses them next just signs in again.',
  })
  expect(spaceAfterRestart()).toBe('kim+signed-out')

  // The first sign-out has set this flag, which would turn the failure below into a reported
  // restart.
  setRunningWork({ isRelaunching: false })
  openSpace('kim')
  // A refusal ends `signOut` before it restarts the service or enters another space, so kim's data
  // stays open.
  answer('POST /v1/auth/logout', { status: 500 })
  expect(await logout()).toEqual({ ok: false })
  expect(spaceAfterRestart()).toBe('kim')
})
