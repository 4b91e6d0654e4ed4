import { type Edit, rememberEdits } from '../app/unsaved-edits.ts'

/** What the user has typed on the page of a meeting, and the core hasn't stored. */
export interface UnsavedEdits {
  summaryEdit?: Edit
  notes?: string
  /** The notes that the core had when the unsaved ones were typed, so that both can be merged. */
  notesBefore?: string
}

export const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<UnsavedEdits>(
  'ombrel.meetings.unsavedEdits',
)
