// The vocabulary and dictation.

/** A name or term that transcripts and minutes spell the user's way. */
export interface VocabularyListItem {
  term: string
  /** In how many meetings it was said. */
  meetings: number
  lastSeen: string
  manual?: true
  /** Known well enough to correct what was heard. */
  trusted: boolean
}

/** Types what was said, answers it, or translates it. */
export type DictationMode = 'fix' | 'ask' | 'translate'

/** What the pill of a running dictation shows. */
export interface DictationOverlayState {
  phase: 'hidden' | 'starting' | 'listening' | 'processing' | 'success' | 'notice' | 'error'
  mode: DictationMode
  /** It goes on without a key being held. */
  locked: boolean
  /** What was understood so far. */
  text: string
  message?: string
}

/** What was dictated, newest first in a list. */
export interface DictationHistoryEntry {
  id: string
  /** In milliseconds since the epoch. */
  ts: number
  mode: DictationMode
  /** As it was heard. */
  raw: string
  /** As it was inserted or answered. */
  result: string
  /** "empty" when nothing was heard, "error" when nothing came of what was heard. */
  status: 'ok' | 'empty' | 'error'
  error?: string
  retriedAt?: number
}

export interface DictationRequests {
  'vocab:list': () => VocabularyListItem[]
  'vocab:add': (term: string) => boolean
  'vocab:remove': (term: string) => boolean
  'vocab:restore': (removedTerm: string) => void
  'dictation:setInteractive': (interactive: boolean) => void
  'dictation:trigger': (mode: DictationMode) => void
  'dictation:state': () => DictationOverlayState
  'dictation:confirm': () => void
  'dictation:cancel': () => void
  'history:list': () => DictationHistoryEntry[]
  /** Asks the model again for what was heard. */
  'history:retry': (id: string) => DictationHistoryEntry
  'history:remove': (id: string) => void
  'history:restore': (removed: DictationHistoryEntry) => void
}

export interface DictationEvents {
  'dictation:stateChanged': [state: DictationOverlayState]
  'history:changed': []
}
