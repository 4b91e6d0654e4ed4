// Commitments that are noticed while a meeting runs.

/** A line of the transcript that may contain a commitment. */
export interface LiveActionInput {
  /** How the live window identifies the line. */
  key: string
  text: string
  /** The lines before this one, as "speaker: text", joined by " / ". */
  prev?: string
  /** "mic" for the user's own microphone. */
  channel: string
  /** The speaker's name, if known. */
  speaker?: string
}

export interface LiveActionSuggestion {
  key: string
  type: 'meeting' | 'remind' | 'todo'
  title: string
  /** "YYYY-MM-DDTHH:MM" on the user's clock. */
  whenISO: string | null
  /** What the user still has to fill in. */
  missing: 'when'[]
  sourceText: string
  /** Who has to do it. */
  owner: 'me' | 'other' | 'unclear'
  forMe: boolean
  /** From 0 to 1. */
  confidence: number
  /** Names in the title that may have been misheard. */
  uncertainTerms: string[]
  speaker: string
}

export interface LiveActionResult {
  ok: boolean
  /** A sentence for the card. */
  message: string
}

export type LiveActionFeedback = 'accepted' | 'edited' | 'dismissed' | 'expired'

export interface LiveActionRequests {
  'liveActions:detect': (line: LiveActionInput) => LiveActionSuggestion | null
  'liveActions:run': (suggestion: LiveActionSuggestion) => LiveActionResult
  'liveActions:feedback': (input: {
    feedback: LiveActionFeedback
    s: LiveActionSuggestion
    finalTitle?: string
  }) => void
}
