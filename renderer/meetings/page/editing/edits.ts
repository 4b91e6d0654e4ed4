// The user's own words on the page: title, summary and notes. What was typed shows at once; when the core can't keep
// it, the editor opens again with it, even if the page shows another meeting by then.

import { keyPointsFirst } from '../../../../src/shared/meetings/summary-anchors.ts'
import { notesAtCore, sendNotes, takeNotes } from '../../../app/recording/notes-at-core.ts'
import { useApp } from '../../../app/store.ts'
import { showActionToast, showUndoToast } from '../../../app/toast.tsx'
import { ombrel } from '../../../ombrel.ts'
import { flagSaveError, type Page, showMeeting, shows, usePage } from '../page-state.ts'
import { forgetEdits, keepEdits, type UnsavedEdits, unsavedEdits } from './unsaved-edits.ts'

const SAVE_AFTER_MS = 600

/** The editors in which something waits for the user's return to a meeting. */
export function openEdits(id: string): Partial<Page> {
  const edits = unsavedEdits(id)
  // An earlier window knew them.
  if (edits.notesBefore !== undefined && !notesAtCore(id)) takeNotes(id, edits.notesBefore, '')
  return editorsWith(edits)
}

function editorsWith({ notesBefore: _, ...edits }: UnsavedEdits): Partial<Page> {
  return edits.notes === undefined ? edits : { ...edits, hasUnsavedNotes: true, isEditingNotes: true }
}

function returnEdit(id: string, edits: UnsavedEdits, sentence: string) {
  keepEdits(id, edits)
  if (shows(id)) {
    usePage.setState(editorsWith(edits))
    flagSaveError(sentence)
    return
  }
  const open = () => useApp.getState().openMeeting(id)
  showActionToast(sentence, 'error', { label: 'Open meeting', run: open })
}

/** Somebody who went on writing while the core was asked keeps what stands in the editor now. */
function latest<E extends 'summaryEdit' | 'notes'>(id: string, editor: E) {
  return shows(id) ? usePage.getState()[editor] : null
}

export function editTitle(): void {
  const { meeting, refusedTitle } = usePage.getState()
  if (!meeting) return
  usePage.setState({ titleEdit: { original: meeting.title, text: refusedTitle ?? meeting.title } })
}

export function typeTitle(text: string): void {
  const { titleEdit } = usePage.getState()
  if (titleEdit) usePage.setState({ titleEdit: { ...titleEdit, text } })
}

export function cancelTitle(): void {
  const { id } = usePage.getState()
  if (id) forgetEdits(id, ['refusedTitle'])
  usePage.setState({ titleEdit: null, refusedTitle: null })
}

export async function saveTitle(): Promise<void> {
  const { meeting, titleEdit } = usePage.getState()
  if (!meeting || !titleEdit) return
  cancelTitle()
  const title = titleEdit.text.trim()
  // An editor that nobody typed in saves nothing: the title may have become a better one meanwhile.
  if (!title || title === meeting.title || titleEdit.text === titleEdit.original) return

  showMeeting({ ...meeting, title })
  try {
    await ombrel.meetings.setTitle(meeting.id, title)
  } catch {
    const now = usePage.getState().meeting
    if (now?.id === meeting.id && now.title === title) showMeeting({ ...now, title: meeting.title })
    returnEdit(
      meeting.id,
      { refusedTitle: titleEdit.text },
      "Couldn't save the new title — it's still the old one. Try again.",
    )
  }
}

export function editSummary(): void {
  // In the order in which it was read.
  const text = keyPointsFirst(usePage.getState().meeting?.summary ?? '')
  usePage.setState({ summaryEdit: { original: text, text } })
}

export function typeSummary(text: string): void {
  const { id, summaryEdit: before } = usePage.getState()
  if (!id || !before) return
  const summaryEdit = { ...before, text }
  usePage.setState({ summaryEdit })
  keepEdits(id, { summaryEdit })
}

export function cancelSummary(): void {
  const { id } = usePage.getState()
  if (id) forgetEdits(id, ['summaryEdit'])
  usePage.setState({ summaryEdit: null })
}

/** What Escape threw away can be brought back. */
export function discardSummary(): void {
  const { id, summaryEdit } = usePage.getState()
  cancelSummary()
  if (!id || !summaryEdit || summaryEdit.text === summaryEdit.original) return
  const bringBack = () => {
    keepEdits(id, { summaryEdit })
    if (shows(id)) usePage.setState({ summaryEdit })
    else useApp.getState().openMeeting(id)
  }
  showUndoToast('Summary edit discarded', { undo: bringBack })
}

export async function saveSummary(): Promise<void> {
  const { meeting, summaryEdit } = usePage.getState()
  if (!meeting || !summaryEdit) return
  const summary = summaryEdit.text.trim()
  // Better minutes may have come while the editor was open. They are only replaced by what somebody typed, for a text
  // that is saved here counts as the user's own and is never written again.
  if (summary === (meeting.summary ?? '') || summaryEdit.text === summaryEdit.original) return cancelSummary()

  usePage.setState({ summaryEdit: null })
  showMeeting({ ...meeting, summary: summary || undefined, summaryDraft: undefined, summaryEdited: true })
  try {
    await ombrel.meetings.setSummary(meeting.id, summary)
    if (unsavedEdits(meeting.id).summaryEdit?.text === summaryEdit.text)
      forgetEdits(meeting.id, ['summaryEdit'])
  } catch {
    const now = usePage.getState().meeting
    if (now?.id === meeting.id && (now.summary ?? '') === summary) {
      const { summary: before, summaryDraft, summaryEdited } = meeting
      showMeeting({ ...now, summary: before, summaryDraft, summaryEdited })
    }
    // It was opened again with the text that could not be saved, which is still an edit.
    const { text } = latest(meeting.id, 'summaryEdit') ?? summaryEdit
    returnEdit(
      meeting.id,
      { summaryEdit: { ...summaryEdit, text } },
      "Couldn't save the summary edit. Your text is kept in the editor — try again.",
    )
  }
}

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
    returnEdit(
      id,
      { notes: latest(id, 'notes') ?? notes },
      "Couldn't save your notes. They're kept in the editor — try again.",
    )
  }
}

/** Takes over what others make of the notes. */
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
    // What was saved in the meantime, here or in another window, is newer.
    if (notesAtCore(id)?.stored === before) takeChangedNotes({ id, text })
  } catch {
    if (shows(id)) usePage.setState(({ notes }) => ({ notes: notes ?? '' }))
  }
}
