// Notes that the core has not stored yet, by meeting. They outlive the page: neither a reload nor a closed window nor a
// quit loses what was typed a moment before.

import { rememberEdits } from '../app/unsaved-edits.ts'

interface UnsavedNotes {
  text: string
  /** What the core may have in their place: the notes that it stored last, and those on their way to it. */
  over: string[]
  at: number
}

/** The key of notes that were written before their meeting had an id. */
const EARLY = ''
/** A start that failed is tried again within this time, or not at all. */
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

/** What was written for a recording that is starting, or that failed to start a moment ago. */
export function earlyNotes(): string {
  const { text = '', at = 0 } = unsavedEdits(EARLY)
  return Date.now() - at < EARLY_MS ? text : ''
}

export function meetingsWithUnsavedNotes(): string[] {
  return editedIds().filter((meetingId) => meetingId !== EARLY)
}
