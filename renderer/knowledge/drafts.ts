// Keeps texts that the user has typed into pages but not saved, so that they are still there when the user returns to the page.

import type { PagePlace } from '../../src/shared/contract/wiki.ts'
import { pageKey } from '../../src/shared/knowledge/page-place.ts'
import { type Edit, rememberEdits } from '../app/unsaved-edits.ts'

const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<{ body: Edit }>(
  'ombrel.knowledge.unsavedPages',
)

export function draftOf(place: PagePlace): Edit | null {
  return unsavedEdits(pageKey(place)).body ?? null
}

export function keepDraft(place: PagePlace, draft: Edit): void {
  // A text without changes needs no draft.
  if (draft.text === draft.original) forgetDraft(place)
  else keepEdits(pageKey(place), { body: draft })
}

export function forgetDraft(place: PagePlace): void {
  forgetEdits(pageKey(place))
}

/** Keeps the unsaved text with a page that has moved. */
export function moveDraft(from: PagePlace, to: PagePlace): void {
  const draft = draftOf(from)
  if (!draft) return
  forgetDraft(from)
  keepDraft(to, draft)
}
