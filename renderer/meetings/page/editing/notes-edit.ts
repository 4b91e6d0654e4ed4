// Changes the user's notes on the meeting, which are saved while they are being written. Other windows and the assistant can write
// in the same notes at the same time.

import { textIn } from '../../../../src/shared/interface-language.ts'
import { notesAtCore, sendNotes, takeNotes } from '../../../app/recording/notes-at-core.ts'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { forgetEdits, keepEdits, unsavedEdits } from '../../unsaved-edits.ts'
import { shows, usePage } from '../page-state.ts'
import { returnToEditor, typedSince } from './reopen-editors.ts'

const SAVE_AFTER_MS = 600

export function editNotes(): void {
  usePage.setState({ isEditingNotes: true })
}

let waitingSave: ReturnType<typeof setTimeout>

export function typeNotes(notes: string): void {
  const { id } = usePage.getState()
  usePage.setState({ notes, hasUnsavedNotes: true })
  if (id) keepEdits(id, { notes, notesBefore: notesAtCore(id)?.stored })
  clearTimeout(waitingSave)
  waitingSave = setTimeout(storeNotes, SAVE_AFTER_MS)
}

export async function saveNotes(): Promise<void> {
  usePage.setState({ isEditingNotes: false })
  await storeNotes()
}

const NOT_SAVED = {
  en: "Couldn't save your notes. They're kept in the editor — try again.",
  zh: '没能保存你的笔记。文字还在编辑框里——再试一次。',
}

async function storeNotes(): Promise<void> {
  clearTimeout(waitingSave)
  const { id, notes, hasUnsavedNotes } = usePage.getState()
  if (!id || notes === null || !hasUnsavedNotes) return
  usePage.setState({ hasUnsavedNotes: false })
  try {
    const text = await sendNotes(id, notes)
    const unsaved = unsavedEdits(id).notes
    if (unsaved === notes) forgetEdits(id, ['notes', 'notesBefore'])
    else if (unsaved !== undefined) keepEdits(id, { notesBefore: notes })
    takeChangedNotes({ id, text })
  } catch {
    returnToEditor(id, { notes: typedSince(id, 'notes') ?? notes }, textIn(languageNow(), NOT_SAVED))
  }
}

/** Merges the notes as the core has them now with what is shown here. */
export function takeChangedNotes({ id, text }: { id: string; text: string }): void {
  if (!shows(id)) return
  const { notes, hasUnsavedNotes } = usePage.getState()
  const together = takeNotes(id, text, notes ?? '')
  usePage.setState({ notes: together })
  if (hasUnsavedNotes) keepEdits(id, { notes: together, notesBefore: notesAtCore(id)?.stored })
}

/** Reads the notes of a meeting that was just opened. */
export async function loadNotes(id: string): Promise<void> {
  const before = notesAtCore(id)?.stored
  try {
    const text = await ombrel.recording.readNotes(id)
    // Notes that were saved in the meantime, here or in another window, are newer than the answer.
    if (notesAtCore(id)?.stored === before) takeChangedNotes({ id, text })
  } catch {
    if (shows(id)) usePage.setState(({ notes }) => ({ notes: notes ?? '' }))
  }
}
