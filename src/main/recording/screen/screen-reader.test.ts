import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { listConversations } from '../../../../stand-ins/conversations.ts'
import { presentationOf, screenAt } from '../../../../stand-ins/slides.ts'
import { setPermissions } from '../../../../stand-ins/testing.ts'
import { createDesk } from '../../../platform/desk/desk.ts'
import type { OpenDialog } from '../../../platform/desk/dialogs.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import type { ScreenTextState } from '../../../shared/contract/recording.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { readData, storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { runningWork, setRunningWork } from '../../foundation/running-work.ts'
import { lineKey } from '../../meetings/screen-text.ts'
import { createMainWindow } from '../../windows/main-window.ts'
import { allowScreenTextAndStart } from './screen-permission-watch.ts'
import {
  applyScreenReading,
  autoStartScreenText,
  keepReadingOnly,
  screenTextState,
  setScreenText,
  setScreenTextFront,
} from './screen-reader.ts'

useFreshHome()
useLocalPrograms()

const desk = createDesk()
useDesktop(desk)
const page = desk.seat.openPage(createMainWindow() as never)
const pushed = () =>
  page.received
    .filter(([channel]) => channel === 'screenText:state')
    .map(([, state]) => state as ScreenTextState)

const ID = '2026-10-02/10-00-00_pilot'
const REVIEW = '2026-10-02/11-00-00_review'
const STAND_INS = join(import.meta.dirname, '../../../../stand-ins/resources')
const screenText = (id = ID) => readData(`data/note-taking/${id}/screen-text.md`)

function record(id: string): void {
  setRunningWork({ isRecording: true })
  const session = { session_id: id, title: 'Pilot', language: 'en', started_at: new Date().toISOString() }
  answer('GET /v1/note-taker/audio/active', { body: { sessions: [session] } })
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  page.received.splice(0)
  vi.stubEnv('OMBREL_RESOURCES', join(homedir(), 'resources'))
  for (const id of [ID, REVIEW]) storeMeeting(id, { participants: ['Tomas Berg', 'Priya Nair'] })
  record(ID)
})
afterEach(() => {
  keepReadingOnly(undefined)
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

/** What the helper does from now on. */
const helper = (script: string) => writeProgram(join(homedir(), 'resources/OmbrelScreenOCR'), script)
const lines = (...texts: string[]) => texts.map((t, at) => ({ t, x: 0.1, y: 0.2 + at / 20 }))
const show = (frame: object) => helper(`echo "$@" >"$HOME/given"; cat <<'END'\n${JSON.stringify(frame)}\nEND`)
const given = () => readFileSync(join(homedir(), 'given'), 'utf8')

const startTimer = setTimeout
async function until(isDone: () => boolean): Promise<void> {
  while (!isDone()) await new Promise((resume) => startTimer(resume, 5))
}

/** Waits for the next state that the pages are told, without letting time pass for the application. */
async function nextState(
  begin: () => unknown = () => vi.advanceTimersByTime(15_000),
): Promise<ScreenTextState> {
  const before = pushed().length
  await begin()
  await until(() => pushed().length > before)
  return pushed().at(-1)!
}
const begin = (id = ID) => setScreenText(id, true)
async function firstState(id = ID): Promise<ScreenTextState> {
  await begin(id)
  return nextState(() => {})
}

test('slides are kept once each, without the window around them', async () => {
  const pilot = listConversations()[0]!
  const { slides } = presentationOf(pilot)!
  show(screenAt(pilot, 0)!)
  await firstState()
  for (const { startMs } of slides) {
    for (const after of [100, 6000, 20_000]) {
      show(screenAt(pilot, startMs + after)!)
      await nextState()
    }
  }
  const state = await screenTextState(ID)
  expect(state).toMatchObject({ on: true, window: 'Zoom Meeting', frontWindow: false })
  const kept = screenText()
    .split('\n')
    .slice(4)
    .filter((line) => line && !/^\[\d\d:\d\d\] Zoom Meeting$/.test(line))
  // What belongs to the window and to the template is known as such only once pages have turned.
  const frame = ['You are viewing the screen of Tomas Berg', 'Offer for Ines Moreau, Harborline Freight']
  const shown = new Set([...frame, ...slides.flatMap((slide) => slide.lines)].map(lineKey))
  expect(kept.map(lineKey).toSorted()).toEqual([...shown].toSorted())
  expect(state.lines).toBe(kept.length)
})

test('a still screen is read less often, and another window only where it is allowed', async () => {
  show({ hash: 'a', window: 'Zoom', lines: lines('Price of the pilot') })
  await firstState()
  show({ hash: 'a', unchanged: true })
  for (const pause of [6000, 6000, 6000, 15_000]) {
    vi.advanceTimersByTime(pause - 1)
    expect(await nextState(() => vi.advanceTimersByTime(1))).toMatchObject({ window: 'Zoom', lines: 1 })
  }
  expect(given()).toMatch(/--apps us\.zoom\.xos,.* --langs en-US,zh-Hans --prev a\n$/)
  show({ error: 'no_window' })
  expect(await nextState()).toMatchObject({ on: true, idle: true, window: undefined })
  show({ window: 'Keynote', front_window: true, lines: lines('Start date') })
  await setScreenTextFront(ID, true)
  expect(await nextState(() => {})).toMatchObject({
    idle: false,
    allowFront: true,
    frontWindow: true,
    lines: 2,
  })
  expect(given()).toMatch(/zh-Hans --front\n$/)
})

test.each([
  ['is missing', null, 'The screen reader helper is missing from this build'],
  ['is killed', 'kill -9 $$', "Couldn't read the screen (helper: SIGKILL)"],
  ['talks garbage', 'echo "]{ 7"', "Couldn't read the screen (unreadable)"],
  ['talks without end', 'yes', "Couldn't read the screen (helper: too much text)"],
  ['may not look', `echo '{"error":"no_permission"}'; exit 3`, 'Screen Recording permission is off'],
])('a helper that %s is told in one sentence, until it works again', async (_, script, error) => {
  if (script) helper(script)
  expect(await firstState()).toMatchObject({ on: true, error })
  expect(runningWork.isRecording).toBe(true)
  show({ hash: '\0', lines: [{ t: 'Start date', y: 0.5 }, 7, { t: ['x'], y: {} }] })
  for (const _ of ['', 'again'])
    expect(await nextState()).toMatchObject({ on: true, error: undefined, lines: 1 })
})

test('a helper that hangs is ended and tried again, and the third time it is told', async () => {
  // It has ended itself, and what it has started hangs.
  helper('sleep 60 & echo >>"$HOME/begun"')
  const hangFor = async (ms: number) => {
    const looks = () => readFileSync(join(homedir(), 'begun'), 'utf8').length
    const before = pushed().at(-1)!.frames
    await until(() => existsSync(join(homedir(), 'begun')) && looks() > before)
    return nextState(() => vi.advanceTimersByTime(ms))
  }
  await begin()
  expect(await hangFor(30_000)).toMatchObject({ on: true, warming: true, frames: 1 })
  helper('echo >>"$HOME/begun"; exec sleep 1000')
  vi.advanceTimersByTime(6000)
  expect(await hangFor(15_000)).toMatchObject({ on: true, warming: true, error: undefined })
  vi.advanceTimersByTime(6000)
  expect(await hangFor(15_000)).toMatchObject({
    on: true,
    error: expect.stringMatching(/taking a long time/),
  })
})

test('off is off: what is being looked at then is not kept, and there are never two looks at once', async () => {
  const look = (text: string, wait = '') =>
    helper(`kill -0 "$(cat "$HOME/pid" 2>/dev/null)" 2>/dev/null && echo >"$HOME/two"
      echo $$ >"$HOME/pid"; ${wait}; echo '{"lines":[{"t":"${text}","y":0.5}]}'`)
  look('Private page', 'until [ -e "$HOME/go" ]; do sleep 0.01; done')
  await begin()
  await until(() => existsSync(join(homedir(), 'pid')))
  await setScreenTextFront(ID, true)
  expect(await setScreenText(ID, false)).toMatchObject({ on: false })
  const again = begin()
  // Switched off before it has begun.
  await setScreenText(ID, false)
  expect(await again).toMatchObject({ on: false })

  look('Public page', ':')
  expect(await firstState()).toMatchObject({ lines: 1 })
  expect(screenText()).toMatch(/^# On screen\n\n_.*_\n\n\[\d\d:\d\d\]\nPublic page\n$/)
  expect(existsSync(join(homedir(), 'two'))).toBe(false)
})

test('who turns it off in the settings turns it off now: the screen is looked at no more', async () => {
  helper(`echo look >>"$HOME/looks"; echo '{"lines":[{"t":"Price of the pilot","y":0.5}]}'`)
  const looks = () => readFileSync(join(homedir(), 'looks'), 'utf8').split('\n').length - 1
  await firstState()
  await applyScreenReading(false)
  expect(await screenTextState(ID)).toMatchObject({ on: false })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(looks()).toBe(1)

  writeData('bot/settings.json', { readScreen: true })
  await nextState(() => applyScreenReading(true))
  await until(() => looks() === 2)
})

test('only the meeting that is recorded is read, and only where the settings say so', async () => {
  show({ lines: lines('Price of the pilot') })
  writeData('bot/settings.json', { readScreen: false })
  await autoStartScreenText(ID)
  expect(await screenTextState(ID)).toEqual({ sessionId: ID, on: false, frames: 0, lines: 0 })
  writeData('bot/settings.json', {})
  await autoStartScreenText(ID)
  expect(await setScreenText(REVIEW, true)).toMatchObject({ on: false })
  expect(await screenTextState(ID)).toMatchObject({ on: true })

  record(REVIEW)
  expect(await setScreenText(REVIEW, true)).toMatchObject({ on: true })
  expect(await screenTextState(ID)).toMatchObject({ on: false })
  keepReadingOnly(REVIEW)
  expect(await screenTextState(REVIEW)).toMatchObject({ on: true })
  keepReadingOnly(undefined)
  expect(await screenTextState(REVIEW)).toMatchObject({ on: false })
  // Nobody can tell whose screen it is.
  answer('GET /v1/note-taker/audio/active', { status: 500 })
  expect(await setScreenText(ID, true)).toMatchObject({ on: false })
  await expect(setScreenText('../..', true)).rejects.toThrow('unsafe')
})

test('a meeting’s file takes no more than it can hold', async () => {
  writeData(`data/note-taking/${ID}/screen-text.md`, 'x'.repeat(300 * 1024 - 20))
  show({ lines: lines('Price of the pilot') })
  await begin()
  await until(() => !pushed().at(-1)!.on)
  expect(pushed().at(-1)!.error).toMatch(/^Screen text is full/)
  expect(screenText()).not.toContain('Price')
})

test('on a Mac the user allows it first, is asked once, and reading then begins by itself', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  vi.spyOn(desk.pictures, 'mayTake').mockResolvedValue(false)
  vi.stubEnv('OMBREL_RESOURCES', STAND_INS)
  setPermissions({ screen: 'denied' })
  await autoStartScreenText(ID)
  expect(desk.seat.dialogs()).toEqual([])
  const asking = begin()
  await until(() => desk.seat.dialogs().length > 0)
  ;(desk.seat.dialogs()[0] as Extract<OpenDialog, { kind: 'question' }>).answer(1)
  expect(await asking).toMatchObject({ on: false, needsPermission: true })
  expect(await begin()).toMatchObject({ needsPermission: true })

  expect(await allowScreenTextAndStart(ID)).toMatchObject({ on: false, needsPermission: true })
  expect(desk.seat.opened.at(-1)).toContain('Privacy_ScreenCapture')
  await applyScreenReading(false)
  setPermissions({ screen: 'granted' })
  await vi.advanceTimersByTimeAsync(3000)
  expect(await screenTextState(ID)).toMatchObject({ on: false })

  setPermissions({ screen: 'denied' })
  expect(await allowScreenTextAndStart(ID)).toMatchObject({ needsPermission: true })
  setPermissions({ screen: 'granted' })
  expect(await nextState(() => vi.advanceTimersByTime(3000))).toMatchObject({ on: true })
})
