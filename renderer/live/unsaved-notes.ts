// Notes that the core has not stored yet, by meeting. They outlive the page: neither a reload nor a closed window nor a
// quit loses what was typed a moment before.

import { recall, remember } from '../app/remembered.ts'

interface UnsavedNotes {
  text: string
  /** What the core may have in their place: the notes that it stored last, and those on their way to it. */
  over: string[]
  at: number
}

const KEY = 'ombrel.live.unsavedNotes'
/** The key of notes that were written before their meeting had an id. */
const EARLY = ''
/** A start that failed is tried again within this time, or not at all. */
const EARLY_MS = 10 * 60_000

// Without storage, or with a full one, they last as long as the page.
const unsaved = new Map(recall<[meetingId: string, UnsavedNotes][]>(KEY))

export function keepNotes(meetingId: string | null, text: string, over: string[] = []): void {
  unsaved.set(meetingId ?? EARLY, { text, over, at: Date.now() })
  remember(KEY, [...unsaved])
}

export function forgetNotes(meetingId: string | null): void {
  if (unsaved.delete(meetingId ?? EARLY)) remember(KEY, [...unsaved])
}

export function unsavedNotes(meetingId: string): UnsavedNotes | undefined {
  return unsaved.get(meetingId)
}

/** What was written for a recording that is starting, or that failed to start a moment ago. */
export function earlyNotes(): string {
  const early = unsaved.get(EARLY)
  return early && Date.now() - early.at < EARLY_MS ? early.text : ''
}

export function meetingsWithUnsavedNotes(): string[] {
  return [...unsaved.keys()].filter((meetingId) => meetingId !== EARLY)
}
