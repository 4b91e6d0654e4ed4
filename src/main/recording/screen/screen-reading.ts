// Reads a meeting's screen every few seconds until it is stopped, and adds new text to the meeting. A failure here
// never affects the recording: the state tells the user what is wrong.

import type { ScreenTextState } from '../../../shared/contract/screen-text.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { clip, errMsg } from '../../../shared/text.ts'
import { pad2 } from '../../../shared/two-digits.ts'
import { runningWork } from '../../foundation/running-work.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { appendCapture } from '../../meetings/screen-text-file.ts'
import { pushToAll } from '../../windows/push.ts'
import type { NewLines } from './new-lines.ts'
import { captureFrame, type ScreenFrame } from './screen-frame.ts'

const INTERVAL_MS = 6000
/** The pause between two looks at a screen that doesn't change. */
const IDLE_MS = 15_000
const IDLE_AFTER_UNCHANGED = 3
const TIMEOUT_MS = 15_000
/** The first look takes longer, since it loads the models of the text recognition. */
const FIRST_TIMEOUT_MS = 30_000
const SLOW_FRAMES_BEFORE_ERROR = 3

const FULL = {
  en: 'Screen text is full for this meeting (300 KB) — reading stopped',
  zh: '这场会议的屏幕文字已经满了（300 KB）——已停止读取',
}
const ERRORS = new Map<string, Texts>([
  ['no_permission', { en: 'Screen Recording permission is off', zh: '没有屏幕录制权限' }],
  [
    'blank_capture',
    {
      en: 'The screen came back blank — switch Screen Recording off and on for Ombrel in System Settings → Privacy & Security',
      zh: '读到的屏幕是空白的——请在「系统设置 → 隐私与安全性」里把 Ombrel 的屏幕录制权限关掉再打开',
    },
  ],
  [
    'helper_missing',
    { en: 'The screen reader helper is missing from this build', zh: '这个版本里没有读取屏幕的程序' },
  ],
  [
    'timeout',
    {
      en: 'The screen is taking a long time to read — still trying every few seconds',
      zh: '读取屏幕花的时间很长——每隔几秒还会再试',
    },
  ],
])
const MAX_REASON_CHARS = 60

export interface Reading {
  state: ScreenTextState
  /** When the recording began. The times of the captured texts count from here. */
  readonly startedAt: number
  readonly languages: string[]
  readonly newLines: NewLines
  readonly ended: AbortController
  previousHash: string
  frames: number
  /** How many of the latest frames in a row took too long to read. */
  slowFrames: number
  /** How many of the latest frames in a row showed the same picture. */
  unchangedFrames: number
  /** The meeting has no room for more text. */
  isFull: boolean
  /** Ends the pause between two looks, so that the next one comes at once. */
  endPause: () => void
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
    slowFrames: 0,
    unchangedFrames: 0,
    isFull: false,
    endPause: () => {},
  }
  pushToAll('screenText:state', reading.state)
  console.log(`[screenText] on for ${sessionId} (every 6s, 15s once still, ${given.languages.join('/')})`)
  void keepReading(reading)
  return reading
}

/**
 * Stops reading. An `error` tells the user why reading has stopped by itself; without one, an earlier error is cleared.
 */
export function endReading(reading: Reading, reason: string, error?: string): void {
  if (hasEnded(reading)) return
  reading.ended.abort()
  reading.endPause()
  updateState(reading, { on: false, error })
  const { frames, lines } = reading.state
  console.log(`[screenText] off (${reason}) after ${frames} frames, ${lines} lines`)
}

/** Allows or forbids reading the window in front, and looks at once. */
export function allowFront(reading: Reading, isAllowed: boolean): void {
  reading.previousHash = ''
  updateState(reading, { allowFront: isAllowed })
  reading.endPause()
}

function updateState(reading: Reading, changes: Partial<ScreenTextState>): void {
  reading.state = { ...reading.state, ...changes }
  pushToAll('screenText:state', reading.state)
}

const hasEnded = ({ ended }: Reading) => ended.signal.aborted

async function keepReading(reading: Reading): Promise<void> {
  // Only one look runs at a time, and the last one of an earlier reading may not have ended yet.
  await lastLook
  while (!hasEnded(reading)) {
    if (!runningWork.isRecording) return endReading(reading, 'recording ended')
    const pause = Promise.withResolvers<void>()
    reading.endPause = pause.resolve
    await look(reading)
    const timer = setTimeout(
      pause.resolve,
      reading.unchangedFrames >= IDLE_AFTER_UNCHANGED ? IDLE_MS : INTERVAL_MS,
    )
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
  // Once reading is switched off, the text that was read a moment before is discarded, too.
  if (hasEnded(reading) || !runningWork.isRecording) return
  reading.frames += 1
  reading.unchangedFrames = frame.isUnchanged ? reading.unchangedFrames + 1 : 0
  reading.slowFrames = frame.error === 'timeout' ? reading.slowFrames + 1 : 0
  if (frame.hash) reading.previousHash = frame.hash
  updateState(reading, { idle: false, warming: false, error: undefined, ...changesAfter(reading, frame) })
  if (reading.isFull) endReading(reading, 'file cap reached', FULL[resolveUiLanguage()])
}

/** Returns what this frame changes in the state, after adding its new lines to the meeting. */
function changesAfter(reading: Reading, frame: ScreenFrame): Partial<ScreenTextState> {
  const { frames, slowFrames, state } = reading
  const language = resolveUiLanguage()
  const { error } = frame
  if (error === 'no_window') return { frames, idle: true, window: undefined }
  if (error === 'timeout' && slowFrames < SLOW_FRAMES_BEFORE_ERROR)
    return { frames, warming: frames === slowFrames }
  if (error) return { window: undefined, error: ERRORS.get(error)?.[language] ?? couldNotRead(error) }

  const window = frame.window || (frame.isUnchanged ? state.window : undefined)
  const read = { frames, window, frontWindow: frame.isFront, lastAt: new Date().toISOString() }
  if (frame.isUnchanged) {
    reading.newLines.stay()
    return read
  }
  try {
    const kept = storeNewLines(reading, frame, window)
    reading.isFull = kept === null
    return kept === null ? read : { ...read, lines: state.lines + kept }
  } catch (failure) {
    return { error: couldNotRead(errMsg(failure)) }
  }
}

function couldNotRead(reason: string): string {
  const detail = clip(reason, MAX_REASON_CHARS)
  return textIn(resolveUiLanguage(), {
    en: `Couldn't read the screen (${detail})`,
    zh: `没能读取屏幕（${detail}）`,
  })
}

/** Adds the new lines of a frame to the meeting and returns their number, or null when the meeting's file is full. */
function storeNewLines(reading: Reading, { lines, remark }: ScreenFrame, window = ''): number | null {
  const news = reading.newLines.take(lines)
  // Error reports contain this line, so it must not name the window: that may be the subject of a mail.
  console.log(`[screenText] frame ${reading.frames}: ${remark} raw=${lines.length} new=${news.length}`)
  const header = `[${meetingClock(reading.startedAt)}] ${window}`.trim()
  if (news.length > 0 && !appendCapture(reading.state.sessionId, header, news)) return null
  return news.length
}

/** The time since the beginning as minutes and seconds. There are no hours: after 59:59 comes 60:00. */
function meetingClock(startedAt: number): string {
  const seconds = Math.max(0, Math.floor((Date.now() - startedAt) / 1000))
  return `${pad2(Math.floor(seconds / 60))}:${pad2(seconds % 60)}`
}
