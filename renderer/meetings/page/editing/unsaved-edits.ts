// What was typed on a meeting's page and is not stored yet. The editors open with it when the user comes back to the
// meeting, in this window or, after a reload or a crash, in the next one.

import { recall, remember } from '../../../app/remembered.ts'
import type { Edit } from '../page-state.ts'

export interface UnsavedEdits {
  refusedTitle?: string
  summaryEdit?: Edit
  notes?: string
  /** What the core has stored in the place of the unsaved notes. */
  notesBefore?: string
}

const KEY = 'ombrel.meetings.unsavedEdits'

const unsaved = new Map(recall<[id: string, UnsavedEdits][]>(KEY))

export function keepEdits(id: string, edits: UnsavedEdits): void {
  unsaved.set(id, { ...unsaved.get(id), ...edits })
  store()
}

/** Without names, all that was typed on the meeting's page. */
export function forgetEdits(id: string, names?: (keyof UnsavedEdits)[]): void {
  const edits = unsaved.get(id)
  if (!edits) return
  for (const name of names ?? []) delete edits[name]
  if (!names || Object.keys(edits).length === 0) unsaved.delete(id)
  store()
}

export function unsavedEdits(id: string): UnsavedEdits {
  return unsaved.get(id) ?? {}
}

function store(): void {
  remember(KEY, unsaved.size > 0 ? [...unsaved] : null)
}
