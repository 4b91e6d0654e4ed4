// Keeps the notes of each meeting in the browser's storage until the core has stored them, so that nothing is lost when the page
// is reloaded or closed, or when Ombrel quits.

import { rememberEdits } from '../app/unsaved-edits.ts'

interface UnsavedNotes {
  text: string
  /** The texts that the core may have instead: the notes that it stored last, and those of a save without an answer yet. */
  over: string[]
  at: number
}

/** Notes have this key while their recording is still starting and the meeting has no id yet. */
const EARLY = ''
/** If a recording fails to start, its notes go to the next one within this time. */
const EARLY_MS = 10 * 60_000

const { keepEdits, forgetEdits, unsavedEdits, editedIds } =
  rememberEdits<UnsavedNotes>('ombrel.live.unsavedNotes')

export function keepNotes(meetingId: string | null, text: string, over: string[] = []): void {
  keepEdits(meetingId ?? EARLY, { text, over, at: Date.now() })
}

export function forgetNotes(meetingId: string | null): void {
  forgetEdits(meetingId ?? EARLY)
}

export const unsavedNotes = unsavedEdits

/** Returns the notes for a recording that is starting, or that has failed to start a moment ago. */
export function earlyNotes(): string {
  const { text = '', at = 0 } = unsavedEdits(EARLY)
  return Date.now() - at < EARLY_MS ? text : ''
}

export function meetingsWithUnsavedNotes(): string[] {
  return editedIds().filter((meetingId) => meetingId !== EARLY)
}
