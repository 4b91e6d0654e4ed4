import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BannerPayload } from '../../../shared/contract/banner.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { writeData } from '../../../testing/stored-meeting.ts'

useFreshHome()
useLocalPrograms()

let ombrel: Awaited<ReturnType<typeof openOmbrel>>

beforeEach(async () => {
  vi.stubEnv('PATH', `${join(homedir(), 'bin')}:${process.env.PATH}`)
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [] } })
  answer('GET /v1/me', { body: { signed_in: true } })
  ombrel = await openOmbrel()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

/** The modules of a freshly started application. */
async function openOmbrel() {
  vi.resetModules()
  const { createDesk } = await import('../../../platform/desk/desk.ts')
  const { useDesktop } = await import('../../../platform/desktop.ts')
  const desk = createDesk()
  useDesktop(desk)
  return {
    desk,
    ...(await import('../../foundation/system/presence.ts')),
    ...(await import('./call-detector.ts')),
    ...(await import('../../foundation/running-work.ts')),
    ...(await import('../../windows/banner-window.ts')),
  }
}

const TAB = 'https://meet.google.com/abc-defg-hij'

/** Sets which programs the system lists as running. */
const run = (...programs: string[]) =>
  writeProgram(join(homedir(), 'bin/ps'), `cat <<'END'\n/sbin/launchd\n${programs.join('\n')}\nEND`)
const failPrograms = () => writeProgram(join(homedir(), 'bin/ps'), 'exit 1')
/** Sets the address that every browser shows in a tab; null when browsers refuse to tell. */
const show = (address: string | null) =>
  writeProgram(
    join(homedir(), 'bin/osascript'),
    `echo "$2" >>"$HOME/asked"\n${address === null ? 'exit 1' : `echo 'https://example.com, ${address}'`}`,
  )

/** Looks for calls once, and returns the application whose call was offered. The offer is closed again. */
async function look(): Promise<string | null> {
  await ombrel.lookForCalls()
  const shown = ombrel.getBannerPayload()
  ombrel.closeBanner()
  return (shown.kind === 'meeting' && shown.app) || null
}

test('a call that begins is offered once, and one that was already running is not', async () => {
  run(
    '/Applications/zoom.us.app/Contents/MacOS/CptHost',
    '/Applications/FaceTime.app/Contents/MacOS/FaceTime',
  )
  expect([await look(), await look()]).toEqual([null, null])
  expect(ombrel.isUserBusy()).toBe(true)
  run('/Applications/FaceTime.app/Contents/MacOS/FaceTime')
  expect(await look()).toBeNull()
  // FaceTime may be open without a call.
  expect(ombrel.isUserBusy()).toBe(false)
  run('Feishu Helper (Iron)', 'aomhost', 'Zoom notes')
  expect([await look(), await look()]).toEqual(['Feishu', null])
})

test('a program that can’t be asked keeps its last answer', async () => {
  failPrograms()
  expect(await look()).toBeNull()
  run('CptHost', 'Google Chrome')
  show(null)
  expect(await look()).toBeNull()
  failPrograms()
  expect(await look()).toBeNull()
  expect(ombrel.isUserBusy()).toBe(true)
  run('CptHost', 'Google Chrome')
  // This is the first answer of the browser, so the call may have been running for a long time.
  show(TAB)
  expect(await look()).toBeNull()
  show('https://meet.google.com/landing')
  expect(await look()).toBeNull()
  show(null)
  expect(await look()).toBeNull()
  show(TAB)
  expect(await look()).toBe('Google Meet')
  show(null)
  await look()
  show(TAB)
  expect(await look()).toBeNull()
})

test('a call in one browser is offered even when another browser never answers', async () => {
  const showInChrome = (address: string) =>
    writeProgram(
      join(homedir(), 'bin/osascript'),
      `case "$2" in *Chrome*) echo '${address}';; *) exit 1;; esac`,
    )
  run('Safari', 'Google Chrome')
  showInChrome('https://example.com')
  expect(await look()).toBeNull()
  showInChrome(TAB)
  expect([await look(), await look()]).toEqual(['Google Meet', null])
})

test('only running browsers are asked, and no more of them once one shows a call', async () => {
  show(TAB)
  run('Safari', 'Arc')
  await look()
  expect(readFileSync(join(homedir(), 'asked'), 'utf8')).toBe(
    'tell application "Arc" to get URL of tabs of windows\n',
  )
})

test('no call is offered during a recording, nor afterwards if it was already running', async () => {
  run()
  await look()
  ombrel.setRunningWork({ isRecording: true })
  run('CptHost')
  expect(await look()).toBeNull()
  ombrel.setRunningWork({ isRecording: false })
  expect(await look()).toBeNull()

  run()
  await look()
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [{ session_id: 'by-another-program' }] } })
  run('CptHost')
  expect(await look()).toBeNull()
})

test('an offer waits until the local service can say whether something is being recorded', async () => {
  run()
  await look()
  answer('GET /v1/note-taker/audio/active', { status: 500 })
  run('CptHost')
  await expect(look()).rejects.toThrow()
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [] } })
  expect(await look()).toBe('Zoom')
})

test('after the user has declined, calls of the same application are not offered for half an hour', async () => {
  const callBegins = async (program: string) => {
    run()
    await look()
    run(program)
    await ombrel.lookForCalls()
    return ombrel.getBannerPayload()
  }
  expect(await callBegins('CptHost')).toEqual({ kind: 'meeting', app: 'Zoom' })
  ombrel.dismissBanner()
  expect(await callBegins('CptHost')).toEqual({ kind: 'meeting', app: '' })
  expect(await callBegins('FaceTime')).toEqual({ kind: 'meeting', app: 'FaceTime' })
  ombrel.closeBanner()
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 31 * 60_000)
  expect(await callBegins('CptHost')).toEqual({ kind: 'meeting', app: 'Zoom' })
})

test('who has declined a meeting of the calendar is not asked again when they join its call', async () => {
  run()
  await look()
  const card: BannerPayload = {
    ...{ kind: 'calendar', title: 'Sync', participants: [], startsAt: Date.now() },
    meetingUrl: 'https://teams.microsoft.com/l/meetup-join/1',
  }
  ombrel.showBanner(card)
  expect(await ombrel.expireBanner()).toBe(true)
  run('/Applications/Microsoft Teams.app/Contents/MacOS/MSTeams')
  expect(await look()).toBe('Microsoft Teams')
  run()
  await look()
  ombrel.showBanner(card)
  ombrel.dismissBanner()
  run('Microsoft Teams', 'CptHost')
  expect(await look()).toBe('Zoom')
})

test('a card stays until a user who was away has seen it, but an offer disappears with its call', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  const { desk } = ombrel
  ombrel.watchScreenLock()
  const reminder = { kind: 'reminder', title: 'Call Lena', text: 'Reminder: Call Lena', at: 0 } as const
  const touch = () => desk.seat.pointAt({ x: 1, y: 1 })

  for (const [goAway, comeBack] of [
    [() => desk.seat.emit('screen-locked'), () => desk.seat.emit('screen-unlocked')],
    [() => vi.advanceTimersByTime(10 * 60_000), touch],
  ] as const) {
    ombrel.showBanner(reminder)
    goAway()
    const expiring = ombrel.expireBanner()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(ombrel.getBannerPayload()).toEqual(reminder)
    touch()
    comeBack()
    await vi.advanceTimersByTimeAsync(1000)
    expect(await expiring).toBe(false)
    expect(await ombrel.expireBanner()).toBe(true)
    expect(desk.windows.all()).toEqual([])
  }

  run()
  await look()
  run('CptHost')
  await ombrel.lookForCalls()
  expect(ombrel.getBannerPayload()).toEqual({ kind: 'meeting', app: 'Zoom' })
  ombrel.showBanner(reminder)
  run()
  await ombrel.lookForCalls()
  expect(ombrel.isOfferOpen()).toBe(false)
  ombrel.closeBanner()
  expect(desk.windows.all()).toEqual([])
})

test.each<[string, object, object]>([
  ['a user who has switched offers off', { autoDetect: false }, { signed_in: true }],
  ['a user who never signed in', {}, { signed_in: false }],
])('%s gets no offers', async (_, settings, me) => {
  writeData('desktop-settings.json', settings)
  answer('GET /v1/me', { body: me })
  run()
  await look()
  run('CptHost')
  expect(await look()).toBeNull()
  expect(ombrel.isUserBusy()).toBe(true)
})

test('looks for calls never overlap, however long a browser takes to answer', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] })
  run('Safari')
  writeProgram(
    join(homedir(), 'bin/osascript'),
    'echo in >>"$HOME/looks"; until [ -e "$HOME/go" ]; do sleep 0.01; done; echo out >>"$HOME/looks"',
  )
  ombrel.startDetector()
  const looks = () => readFileSync(join(homedir(), 'looks'), 'utf8')
  await vi.waitFor(looks)
  vi.advanceTimersByTime(15_000)
  writeProgram(join(homedir(), 'go'), '')
  await vi.waitFor(() => {
    vi.advanceTimersByTime(5000)
    expect(looks()).toMatch(/^(in\nout\n){2}/)
  })
})
