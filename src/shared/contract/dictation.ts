// Dictation: speaking into any application.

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

export interface DictationRequests {
  'dictation:setInteractive': (interactive: boolean) => void
  'dictation:trigger': (mode: DictationMode) => void
  'dictation:state': () => DictationOverlayState
  'dictation:confirm': () => void
  'dictation:cancel': () => void
}

export interface DictationEvents {
  'dictation:stateChanged': [state: DictationOverlayState]
}
