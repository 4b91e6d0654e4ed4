// Bodies of pages that were typed and not saved yet. They wait for the user's return to the page.

import type { PagePlace } from '../../../src/shared/contract/knowledge.ts'
import { pageKey } from '../../../src/shared/knowledge/page-place.ts'
import { type Edit, rememberEdits } from '../../app/unsaved-edits.ts'

const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<{ body: Edit }>(
  'ombrel.knowledge.unsavedPages',
)

export function draftOf(place: PagePlace): Edit | null {
  return unsavedEdits(pageKey(place)).body ?? null
}

export function keepDraft(place: PagePlace, draft: Edit): void {
  // An editor in which everything is as it was holds nothing to keep.
  if (draft.text === draft.original) forgetDraft(place)
  else keepEdits(pageKey(place), { body: draft })
}

export function forgetDraft(place: PagePlace): void {
  forgetEdits(pageKey(place))
}

/** The page has moved, and what was typed on it goes along. */
export function moveDraft(from: PagePlace, to: PagePlace): void {
  const draft = draftOf(from)
  if (!draft) return
  forgetDraft(from)
  keepDraft(to, draft)
}
