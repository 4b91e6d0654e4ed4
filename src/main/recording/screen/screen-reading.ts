// One reading of a meeting's screen: look after look until it ends, and what is new goes to the meeting. Nothing that goes
// wrong here touches the recording: the state says what is missing.

import type { ScreenTextState } from '../../../shared/contract/recording.ts'
import { clip, errMsg, pad2 } from '../../../shared/text.ts'
import { runningWork } from '../../foundation/running-work.ts'
import { appendCapture } from '../../meetings/screen-text.ts'
import { pushToAll } from '../../windows/push.ts'
import type { NewLines } from './new-lines.ts'
import { captureFrame, type ScreenFrame } from './screen-frame.ts'

const INTERVAL_MS = 6000
/** For a screen that stands still. */
const IDLE_MS = 15_000
const IDLE_AFTER_UNCHANGED = 3
const TIMEOUT_MS = 15_000
/** The first look loads the models of the text recognition. */
const FIRST_TIMEOUT_MS = 30_000
const SLOW_FRAMES_BEFORE_ERROR = 3

const FULL = 'Screen text is full for this meeting (300 KB) — reading stopped'
const ERRORS = new Map([
  ['no_permission', 'Screen Recording permission is off'],
  [
    'blank_capture',
    'The screen came back blank — switch Screen Recording off and on for Ombrel in System Settings → Privacy & Security',
  ],
  ['helper_missing', 'The screen reader helper is missing from this build'],
  ['timeout', 'The screen is taking a long time to read — still trying every few seconds'],
])
const MAX_REASON_CHARS = 60

export interface Reading {
  state: ScreenTextState
  /** Where the meeting's clock begins. */
  readonly startedAt: number
  readonly languages: string[]
  readonly newLines: NewLines
  readonly ended: AbortController
  previousHash: string
  frames: number
  /** Frames in a row that took too long, and that showed nothing new. */
  slow: number
  still: number
  /** Ends the pause before the next look. */
  hurry: () => void
}

let lastLook: Promise<unknown> = Promise.resolve()

export function beginReading(
  sessionId: string,
  given: Pick<Reading, 'startedAt' | 'languages' | 'newLines'>,
): Reading {
  const reading: Reading = {
    ...given,
    state: { sessionId, on: true, frames: 0, lines: 0 },
    ended: new AbortController(),
    previousHash: '',
    frames: 0,
    slow: 0,
    still: 0,
    hurry: () => {},
  }
  pushToAll('screenText:state', reading.state)
  console.log(`[screenText] on for ${sessionId} (every 6s, 15s once still, ${given.languages.join('/')})`)
  void follow(reading)
  return reading
}

/** An `error` tells the user why it ended by itself; what went wrong before is over. */
export function endReading(reading: Reading, reason: string, error?: string): void {
  reading.ended.abort()
  reading.hurry()
  show(reading, { on: false, error })
  const { frames, lines } = reading.state
  console.log(`[screenText] off (${reason}) after ${frames} frames, ${lines} lines`)
}

/** Lets the window in front be read, or no longer, and looks at once. */
export function allowFront(reading: Reading, isAllowed: boolean): void {
  reading.previousHash = ''
  show(reading, { allowFront: isAllowed })
  reading.hurry()
}

function show(reading: Reading, changes: Partial<ScreenTextState>): void {
  reading.state = { ...reading.state, ...changes }
  pushToAll('screenText:state', reading.state)
}

const hasEnded = ({ ended }: Reading) => ended.signal.aborted

async function follow(reading: Reading): Promise<void> {
  // There is one look at a time, and that of the reading before may still be ending.
  await lastLook
  while (!hasEnded(reading)) {
    if (!runningWork.isRecording) return endReading(reading, 'recording ended')
    const pause = Promise.withResolvers<void>()
    reading.hurry = pause.resolve
    await look(reading)
    const timer = setTimeout(pause.resolve, reading.still >= IDLE_AFTER_UNCHANGED ? IDLE_MS : INTERVAL_MS)
    timer.unref()
    await pause.promise
    clearTimeout(timer)
  }
}

async function look(reading: Reading): Promise<void> {
  const { languages, previousHash, state, frames, ended } = reading
  const capture = captureFrame({
    languages,
    previousHash,
    allowFront: state.allowFront === true,
    timeoutMs: frames === 0 ? FIRST_TIMEOUT_MS : TIMEOUT_MS,
    signal: ended.signal,
  })
  lastLook = capture
  const frame = await capture
  // Off is off, also for what was seen a moment before.
  if (hasEnded(reading) || !runningWork.isRecording) return
  reading.frames += 1
  reading.still = frame.isUnchanged ? reading.still + 1 : 0
  reading.slow = frame.error === 'timeout' ? reading.slow + 1 : 0
  if (frame.hash) reading.previousHash = frame.hash
  show(reading, { idle: false, warming: false, error: undefined, ...outcome(reading, frame) })
  if (reading.state.error === FULL) endReading(reading, 'file cap reached', FULL)
}

/** What a look changes about the state. */
function outcome(reading: Reading, frame: ScreenFrame): Partial<ScreenTextState> {
  const { frames, slow, state } = reading
  const { error } = frame
  if (error === 'no_window') return { frames, idle: true, window: undefined }
  if (error === 'timeout' && slow < SLOW_FRAMES_BEFORE_ERROR) return { frames, warming: frames === slow }
  if (error) return { window: undefined, error: ERRORS.get(error) ?? unreadBecause(error) }

  const window = frame.window || (frame.isUnchanged ? state.window : undefined)
  const read = { frames, window, frontWindow: frame.isFront, lastAt: new Date().toISOString() }
  if (frame.isUnchanged) {
    reading.newLines.stay()
    return read
  }
  try {
    const kept = keepNews(reading, frame, window)
    return kept === null ? { ...read, error: FULL } : { ...read, lines: state.lines + kept }
  } catch (failure) {
    return { error: unreadBecause(errMsg(failure)) }
  }
}

function unreadBecause(reason: string): string {
  return `Couldn't read the screen (${clip(reason, MAX_REASON_CHARS)})`
}

/** Answers how many lines were new; null when the meeting takes no more. */
function keepNews(reading: Reading, { lines, remark }: ScreenFrame, window = ''): number | null {
  const news = reading.newLines.take(lines)
  console.log(
    `[screenText] frame ${reading.frames}: "${window}" ${remark} raw=${lines.length} new=${news.length}`,
  )
  const header = `[${meetingClock(reading.startedAt)}] ${window}`.trim()
  if (news.length > 0 && !appendCapture(reading.state.sessionId, header, news)) return null
  return news.length
}

/** Minutes go on counting after an hour. */
function meetingClock(startedAt: number): string {
  const seconds = Math.max(0, Math.floor((Date.now() - startedAt) / 1000))
  return `${pad2(Math.floor(seconds / 60))}:${pad2(seconds % 60)}`
}
