// Keeps, for each meeting, the notes that this window last got from the core and last sent there. Other windows and the assistant
// may write in the same notes at the same time: the core merges all changes, and the window takes over the result.

import { mergeTexts } from '../../../src/shared/words/merge-texts.ts'
import { ombrel } from '../../ombrel.ts'

interface AtCore {
  /** The notes in the core's last message. */
  stored: string
  /** The notes that were sent last. After a failed save the core may have them all the same. */
  sent: string
  /** The number of saves without an answer yet. */
  underway: number
}

const atCore = new Map<string, AtCore>()

export function notesAtCore(id: string): Readonly<AtCore> | undefined {
  return atCore.get(id)
}

/** Merges `text`, the core's notes, with `shown`, the notes in this window that may have unsaved changes. Returns the result. */
export function takeNotes(id: string, text: string, shown: string): string {
  const { stored = '', underway = 0 } = atCore.get(id) ?? {}
  // The answer to the save under way will contain this text too.
  if (underway > 0) return shown
  atCore.set(id, { stored: text, sent: text, underway })
  return mergeTexts(stored, shown, text)
}

/** Saves the notes. Returns the core's notes afterwards, which go through `takeNotes`. */
export async function sendNotes(id: string, notes: string): Promise<string> {
  const meeting = atCore.get(id) ?? { stored: '', sent: '', underway: 0 }
  atCore.set(id, meeting)
  const known = meeting.underway > 0 ? [meeting.sent, meeting.stored] : [meeting.stored, meeting.sent]
  meeting.sent = notes
  meeting.underway++
  try {
    const text = await ombrel.recording.saveNotes(id, notes, known)
    // The core's answer is based on these notes. While a later save is under way, only its answer counts.
    if (meeting.underway === 1) meeting.stored = notes
    return text
  } finally {
    meeting.underway--
  }
}
