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

export type DictationMode = 'fix' | 'ask' | 'translate'

export interface DictationRequests {
  'vocab:list': () => VocabularyListItem[]
  'vocab:add': (term: string) => boolean
  'vocab:remove': (term: string) => boolean
  'dictation:setInteractive': (interactive: boolean) => void
  'dictation:trigger': (mode: DictationMode) => void
}
