// The one dictation that there is at a time. Whatever waited for an answer, a timer or a stream asks `isCurrent` before
// it goes on: the dictation may have ended meanwhile, and another one have begun.

import type { DictationMode } from '../../shared/contract/dictation.ts'
import { setRunningWork } from '../foundation/running-work.ts'

const MODES: unknown[] = ['fix', 'ask', 'translate'] satisfies DictationMode[]

export function isDictationMode(value: unknown): value is DictationMode {
  return MODES.includes(value)
}

/** The key that records as long as it is held. */
export type HoldKey = 'fn' | 'right_option'

export interface Dictation {
  readonly mode: DictationMode
  /** None for a tap or a button. */
  readonly key: HoldKey | null
  phase: 'recording' | 'processing' | 'inserting'
  /** A held key was pressed a second time. */
  isLocked: boolean
  /** The local service listens under this name. */
  sessionId: string | null
  /** All that was said, once the service was asked to stop. */
  allWords: Promise<string> | null
  /** The user was done before the service had begun. */
  isFinishWanted: boolean
  /** Nobody ended it on purpose, so the user may be in another application by now: the text is only copied. */
  endedByItself: boolean
  /** What was understood, and the phrase that is still being recognised. */
  finished: string
  unfinished: string
  lastSpeechAt: number
  /** Its entry in the history, once it has one. */
  entryId: string | null
  /** Ends the stream of what is understood. */
  readonly stream: AbortController
  readonly times: Times
  /** Waits for the second press that locks. */
  shortPress?: NodeJS.Timeout
  silenceWatch?: NodeJS.Timeout
}

/** When each step was reached, in milliseconds since the epoch. */
export interface Times {
  pressed: number
  listening?: number
  firstWords?: number
  released?: number
  understood?: number
  ready?: number
}

let current: Dictation | null = null

export function currentDictation(): Dictation | null {
  return current
}

export function isCurrent(dictation: Dictation): boolean {
  return dictation === current
}

export function newDictation(mode: DictationMode, key: HoldKey | null): Dictation {
  const now = Date.now()
  current = {
    mode,
    key,
    phase: 'recording',
    isLocked: false,
    sessionId: null,
    allWords: null,
    isFinishWanted: false,
    endedByItself: false,
    finished: '',
    unfinished: '',
    lastSpeechAt: now,
    entryId: null,
    stream: new AbortController(),
    times: { pressed: now },
  }
  setRunningWork({ isDictating: true })
  return current
}

/** From here on another one may begin. */
export function forget(dictation: Dictation): void {
  if (!isCurrent(dictation)) return
  current = null
  setRunningWork({ isDictating: false })
}

/** Goes on without a key being held: begun by a tap or a button, or locked by a second press. */
export function isHandsFree({ key, isLocked }: Dictation): boolean {
  return key === null || isLocked
}

/** The question goes to the chat and is not answered where the user types. */
export function isForChat({ mode, key }: Dictation): boolean {
  return mode === 'ask' && key === null
}

/** All that was understood so far. */
export function wordsOf({ finished, unfinished }: Dictation): string {
  return joined(finished, unfinished)
}

export function joined(...parts: string[]): string {
  return parts.filter(Boolean).join(' ')
}
