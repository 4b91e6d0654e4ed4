import type { NotesSections } from '../contract/share.ts'

/** The parts of a meeting that are sent, unless the user chooses others. */
export const USUAL_NOTES: Readonly<NotesSections> = {
  summary: true,
  decisions: true,
  actions: true,
  followUps: true,
  notes: false,
  transcript: false,
}

/** How long after a meeting Ombrel offers to send its notes to the invitees. Later nobody needs them any more. */
export const NOTES_OFFERED_MS = 14 * 24 * 3_600_000
