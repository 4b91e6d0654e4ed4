// The state of the running dictation. There is only one at a time. Code that has waited for an answer, a timer or a
// stream has to check `isCurrent` before it continues, since the dictation may have ended meanwhile and another one may
// have begun.

import type { DictationMode } from '../../shared/contract/dictation.ts'
import { beginWork } from '../foundation/running-work.ts'

const MODES: unknown[] = ['fix', 'ask', 'translate'] satisfies DictationMode[]

export function isDictationMode(value: unknown): value is DictationMode {
  return MODES.includes(value)
}

/** The keys that record for as long as the user holds them. */
export type HoldKey = 'fn' | 'right_option'

export interface Dictation {
  readonly mode: DictationMode
  /** The key that the user holds. Null if the dictation was started with a tap or a button. */
  readonly key: HoldKey | null
  phase: 'recording' | 'processing' | 'inserting'
  /** The user has pressed the key twice, so the dictation continues without holding it. */
  isLocked: boolean
  /** The local service's id for this dictation, once it is recording. */
  sessionId: string | null
  /** Resolves to all recognised words. Set when the local service has been asked to stop. */
  allWords: Promise<string> | null
  /** The user has finished before the local service had begun to record. */
  isFinishRequested: boolean
  /**
   * The dictation has ended without the user doing anything, for example after a silence. They may be in another
   * application by then, so the text is only copied and not inserted.
   */
  endedByItself: boolean
  /** The words that are recognised for sure. */
  finished: string
  /** The end of the text, which the local service may still change. */
  unfinished: string
  lastSpeechAt: number
  /** The entry in the history, once there is one. */
  entryId: string | null
  /** Ends the stream of recognised words. */
  readonly stream: AbortController
  readonly times: Times
  /** Runs after a short press of the key, in which the user can press it a second time. */
  shortPress?: NodeJS.Timeout
  silenceWatch?: NodeJS.Timeout
}

/** When the dictation has reached each step, in milliseconds since the epoch. */
export interface Times {
  pressed: number
  listening?: number
  firstWords?: number
  released?: number
  understood?: number
  ready?: number
}

let current: Dictation | null = null
let endWork = () => {}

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
    isFinishRequested: false,
    endedByItself: false,
    finished: '',
    unfinished: '',
    lastSpeechAt: now,
    entryId: null,
    stream: new AbortController(),
    times: { pressed: now },
  }
  endWork = beginWork('dictation')
  return current
}

/** After this, another dictation can begin. */
export function clearCurrentDictation(dictation: Dictation): void {
  if (!isCurrent(dictation)) return
  current = null
  endWork()
}

/** Whether the dictation continues without a held key. */
export function isHandsFree({ key, isLocked }: Dictation): boolean {
  return key === null || isLocked
}

/** Whether the words are a question for the chat. Other questions are answered where the user types. */
export function isForChat({ mode, key }: Dictation): boolean {
  return mode === 'ask' && key === null
}

/** Returns all words that were recognised so far. */
export function wordsOf({ finished, unfinished }: Dictation): string {
  return joined(finished, unfinished)
}

/** Joins sentences as their language does: Chinese and Japanese have no space between them. */
export function joined(...parts: string[]): string {
  return parts
    .filter(Boolean)
    .reduce((text, part) => (text ? text + (isWideBetween(text, part) ? '' : ' ') + part : part), '')
}

const WIDE = '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\u3000-\\u303f\\uff01-\\uff60]'
const isWideBetween = (before: string, after: string) => WIDE_END.test(before) && WIDE_START.test(after)
const WIDE_START = new RegExp(`^${WIDE}`, 'u')
const WIDE_END = new RegExp(`${WIDE}$`, 'u')
