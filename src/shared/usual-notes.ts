import type { NotesSections } from './contract/sharing.ts'

/** What of a meeting goes out unless its sender chooses something else. */
export const USUAL_NOTES: Readonly<NotesSections> = {
  summary: true,
  decisions: true,
  actions: true,
  followUps: true,
  notes: false,
  transcript: false,
}
