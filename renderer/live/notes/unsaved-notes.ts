// Keeps the notes of each meeting in the browser's storage until the core has stored them, so that nothing is lost when the page
// is reloaded or closed, or when Ombrel quits.

import { rememberEdits } from '../../app/unsaved-edits.ts'

interface UnsavedNotes {
  text: string
  /** The texts that the core may have instead: the notes that it stored last, and those of a save without an answer yet. */
  over: string[]
}

/** Notes have this key while their recording is still starting and the meeting has no id yet. */
const EARLY = ''

const { keepEdits, forgetEdits, unsavedEdits, editedIds } =
  rememberEdits<UnsavedNotes>('ombrel.live.unsavedNotes')

export function keepNotes(meetingId: string | null, text: string, over: string[] = []): void {
  keepEdits(meetingId ?? EARLY, { text, over })
}

export function forgetNotes(meetingId: string | null): void {
  forgetEdits(meetingId ?? EARLY)
}

export const unsavedNotes = unsavedEdits

/** Returns the notes for a recording that is starting. If it fails to start, they wait for the next one, however late that comes. */
export function earlyNotes(): string {
  return unsavedEdits(EARLY).text ?? ''
}

export function meetingsWithUnsavedNotes(): string[] {
  return editedIds().filter((meetingId) => meetingId !== EARLY)
}
