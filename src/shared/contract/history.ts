// What the user has dictated.

import type { DictationMode } from './dictation.ts'

/** One dictation. Lists begin with the newest. */
export interface DictationHistoryEntry {
  id: string
  /** In milliseconds since the epoch. */
  ts: number
  mode: DictationMode
  /** The words as they were heard. */
  raw: string
  /** The text that was inserted, or the answer. */
  result: string
  /** "empty" if nothing was heard, "error" if the words were heard but couldn't be worked on. */
  status: 'ok' | 'empty' | 'error'
  error?: string
  retriedAt?: number
}

export interface HistoryRequests {
  'history:list': () => DictationHistoryEntry[]
  /** Sends the heard words to the model again. */
  'history:retry': (id: string) => DictationHistoryEntry
  'history:remove': (id: string) => void
  'history:restore': (removed: DictationHistoryEntry) => void
}

export interface HistoryEvents {
  'history:changed': []
}
