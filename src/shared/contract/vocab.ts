// The vocabulary: names and terms that transcripts and summaries spell as the user does.

/** A name or term that transcripts and summaries spell as the user does. */
export interface VocabularyListItem {
  term: string
  /** In how many meetings the term was said. */
  meetings: number
  lastSeen: string
  manual?: true
  /** The term is certain enough to be used for corrections of what was heard. */
  trusted: boolean
}

export interface VocabRequests {
  'vocab:list': () => VocabularyListItem[]
  'vocab:add': (term: string) => boolean
  'vocab:remove': (term: string) => boolean
  'vocab:restore': (removedTerm: string) => void
}
