// What became of the offer to send a meeting's notes to its invitees, and how they were sent last.

import { join } from 'node:path'
import type { NotesSections } from '../../shared/contract/sharing.ts'
import { type InterfaceLanguage, isInterfaceLanguage } from '../../shared/interface-language.ts'
import { isRecord, record } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'
import { stateFile } from '../foundation/state-file.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

interface NotesPrompt {
  /** What the last e-mail of the notes held, and its language. */
  sections?: NotesSections
  lang?: InterfaceLanguage
  /** When the user did not want to be asked any more. */
  dismissedAt?: string
  /** When the banner showed, which it does once. */
  bannerAt?: string
}

const fileIn = (folder: string) => join(folder, 'notes-prompt.json')

const promptIn = (folder: string) =>
  stateFile<NotesPrompt>(
    () => fileIn(folder),
    (stored) => stored,
  )

/** The user doesn't want to be asked whether the notes of a meeting should go to its invitees. */
export function isNotesPromptDismissed(folder: string): boolean {
  // Each listing asks this of every meeting with invitees, and most have no such file: `readJson` looks first.
  return Boolean(record(readJson(fileIn(folder))).dismissedAt)
}

export function dismissNotesPrompt(id: string): void {
  changePrompt(id, (prompt) => {
    prompt.dismissedAt = new Date().toISOString()
  })
}

/** True for the first who wants to show the banner, as long as the user has not dismissed the offer. */
export function claimNotesBanner(id: string): boolean {
  const { bannerAt, dismissedAt } = promptIn(folderForId(id)).read()
  if (bannerAt || dismissedAt) return false
  changePrompt(id, (prompt) => {
    prompt.bannerAt = new Date().toISOString()
  })
  return true
}

export function rememberSentNotes(id: string, sections: NotesSections, lang: InterfaceLanguage): void {
  changePrompt(id, (prompt) => Object.assign(prompt, { sections, lang }))
}

/** What the last e-mail of the notes held, and its language; null when none was sent. */
export function lastSentNotes(id: string): { sections: NotesSections; lang?: InterfaceLanguage } | null {
  const { sections, lang } = promptIn(folderForId(id)).read()
  if (!isRecord(sections)) return null
  return { sections, ...(isInterfaceLanguage(lang) && { lang }) }
}

function changePrompt(id: string, edit: (prompt: NotesPrompt) => void): void {
  promptIn(existingFolder(id)).change(edit)
}
