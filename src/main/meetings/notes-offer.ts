// Remembers for each meeting whether the user wants to send its notes to the invitees, and how they were sent last.

import { join } from 'node:path'
import type { NotesSections } from '../../shared/contract/share.ts'
import { isRecord, record, trimmed } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'
import { stateFile } from '../foundation/state-file.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

interface NotesOffer {
  /** What the last email of the notes held, and its language. */
  sections?: NotesSections
  lang?: string
  /** When the user dismissed the offer to send the notes. */
  dismissedAt?: string
  /** When the banner with the offer was shown. That happens only once. */
  bannerAt?: string
}

const fileIn = (folder: string) => join(folder, 'notes-prompt.json')

const offerIn = (folder: string) =>
  stateFile<NotesOffer>(
    () => fileIn(folder),
    (stored) => stored,
  )

/** Whether the user has dismissed the offer to send the notes of a meeting to its invitees. */
export function isNotesOfferDismissed(folder: string): boolean {
  // Every listing checks this for all meetings with invitees, and most have no such file: `readJson` first looks
  // whether it exists.
  return Boolean(record(readJson(fileIn(folder))).dismissedAt)
}

export function endNotesOffer(id: string): void {
  changeOffer(id, (offer) => {
    offer.dismissedAt = new Date().toISOString()
  })
}

/** Returns true if the banner may be shown, which is once, and only while the user has not dismissed the offer. */
export function claimNotesBanner(id: string): boolean {
  const { bannerAt, dismissedAt } = offerIn(folderForId(id)).read()
  if (bannerAt || dismissedAt) return false
  changeOffer(id, (offer) => {
    offer.bannerAt = new Date().toISOString()
  })
  return true
}

export function rememberSentNotes(id: string, sections: NotesSections, lang: string): void {
  changeOffer(id, (offer) => Object.assign(offer, { sections, lang }))
}

/** What the last email of the notes held, and its language; null when none was sent. */
export function lastSentNotes(id: string): { sections: NotesSections; lang?: string } | null {
  const { sections, lang } = offerIn(folderForId(id)).read()
  if (!isRecord(sections)) return null
  return { sections, ...(trimmed(lang) && { lang }) }
}

function changeOffer(id: string, edit: (offer: NotesOffer) => void): void {
  offerIn(existingFolder(id)).change(edit)
}
