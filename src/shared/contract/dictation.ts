// Dictation: speaking into any application, and the history of what was said.

/** What is done with the words: "fix" types them, "ask" answers them, "translate" translates them. */
export type DictationMode = 'fix' | 'ask' | 'translate'

/** What the pill of a running dictation shows. */
export interface DictationOverlayState {
  phase: 'hidden' | 'starting' | 'listening' | 'processing' | 'success' | 'notice' | 'error'
  mode: DictationMode
  /** The dictation goes on although no key is held. */
  locked: boolean
  /** What was understood so far. */
  text: string
  message?: string
}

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

export interface DictationRequests {
  'dictation:setInteractive': (interactive: boolean) => void
  'dictation:trigger': (mode: DictationMode) => void
  'dictation:state': () => DictationOverlayState
  'dictation:confirm': () => void
  'dictation:cancel': () => void
  'history:list': () => DictationHistoryEntry[]
  /** Sends the heard words to the model again. */
  'history:retry': (id: string) => DictationHistoryEntry
  'history:remove': (id: string) => void
  'history:restore': (removed: DictationHistoryEntry) => void
}

export interface DictationEvents {
  'dictation:stateChanged': [state: DictationOverlayState]
  'history:changed': []
}
