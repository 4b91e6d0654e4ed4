import type { NotesSections } from '../contract/sharing.ts'

/** What of a meeting goes out unless its sender chooses something else. */
export const USUAL_NOTES: Readonly<NotesSections> = {
  summary: true,
  decisions: true,
  actions: true,
  followUps: true,
  notes: false,
  transcript: false,
}

/** So long they are offered to whoever was invited. Who was at an older meeting has long made do without them. */
export const NOTES_OFFERED_MS = 14 * 24 * 3_600_000
