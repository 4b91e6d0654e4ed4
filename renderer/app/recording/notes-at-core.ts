// The notes of meetings as the core has them, as far as this window knows. Another window may write in them at the same time,
// and the assistant too: the core puts all of it together, and the window takes over what came of it.

import { mergeTexts } from '../../../src/shared/words/merge-texts.ts'
import { ombrel } from '../../ombrel.ts'

interface AtCore {
  /** When the core was last heard of. */
  stored: string
  /** What was sent since. The core may have it, even when it could not store it. */
  sent: string
  /** So many saves have no answer yet. */
  underway: number
}

const atCore = new Map<string, AtCore>()

export function notesAtCore(id: string): Readonly<AtCore> | undefined {
  return atCore.get(id)
}

/** The core has `text` now, and the window has made `shown` of what it knew: answers both together. */
export function takeNotes(id: string, text: string, shown: string): string {
  const { stored = '', underway = 0 } = atCore.get(id) ?? {}
  // The answer to a save has all that others wrote before it.
  if (underway > 0) return shown
  atCore.set(id, { stored: text, sent: text, underway })
  return mergeTexts(stored, shown, text)
}

/** Answers the notes as the core has them then, for `takeNotes`. */
export async function sendNotes(id: string, notes: string): Promise<string> {
  const its = atCore.get(id) ?? { stored: '', sent: '', underway: 0 }
  atCore.set(id, its)
  const known = its.underway > 0 ? [its.sent, its.stored] : [its.stored, its.sent]
  its.sent = notes
  its.underway++
  try {
    const text = await ombrel.recording.saveNotes(id, notes, known)
    // The answer was made of these notes. That of an earlier save says nothing any more.
    if (its.underway === 1) its.stored = notes
    return text
  } finally {
    its.underway--
  }
}
