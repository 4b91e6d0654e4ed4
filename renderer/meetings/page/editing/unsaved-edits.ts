import { type Edit, rememberEdits } from '../../../app/unsaved-edits.ts'

export interface UnsavedEdits {
  refusedTitle?: string
  summaryEdit?: Edit
  notes?: string
  /** What the core has stored in the place of the unsaved notes. */
  notesBefore?: string
}

export const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<UnsavedEdits>(
  'ombrel.meetings.unsavedEdits',
)
