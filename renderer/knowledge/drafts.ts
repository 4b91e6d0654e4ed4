// Keeps texts that the user has typed into pages but not saved, so that they are still there when the user returns to the page.

import type { PagePlace, WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { pageKey, samePage } from '../../src/shared/knowledge/page-place.ts'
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

let justMade: PagePlace | null = null

/** Makes a page that was just created open in the editor. */
export function startWriting(place: PagePlace): void {
  justMade = place
}

/** Returns what the editor begins with when a page opens; null if it isn't open for editing. */
export function beginEdit(place: PagePlace): Edit | null {
  const isNew = samePage(justMade, place)
  justMade = null
  return draftOf(place) ?? (isNew ? { original: '', text: '' } : null)
}

/** Keeps unsaved texts with the pages that other programs have renamed or moved. */
export function followMovedPages(pages: WikiPageMeta[]): void {
  for (const page of pages) {
    const { movedFrom } = page
    if (!movedFrom || !draftOf(movedFrom)) continue
    // Otherwise the text belongs to a new page in the old place.
    if (!pages.some((other) => samePage(other, movedFrom))) moveDraft(movedFrom, page)
  }
}

/** Keeps the unsaved text with a page that has moved. */
export function moveDraft(from: PagePlace, to: PagePlace): void {
  const draft = draftOf(from)
  if (!draft) return
  forgetDraft(from)
  keepDraft(to, draft)
}
