// The user's own words on the page: title, summary and notes. What was typed shows at once; when the core can't keep
// it, the editor opens again with it, even if the page shows another meeting by then.

import { mergeNotes } from '../../../src/shared/merge-notes.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { notesCache, remember } from './meeting-cache.ts'
import { changePage, flagSaveError, type Page, showMeeting, shows, usePage } from './page-state.ts'
import { summaryLeftOpen } from './summary-left-open.ts'

type Editors = Partial<
  Pick<Page, 'refusedTitle' | 'summaryEdit' | 'notes' | 'hasUnsavedNotes' | 'isEditingNotes'>
>

const SAVE_AFTER_MS = 600

const waitingEdits = new Map<string, Editors>(summaryLeftOpen)

/** The editors that wait for the user's return to a meeting. */
export function takeWaitingEdits(id: string): Editors {
  const editors = waitingEdits.get(id)
  waitingEdits.delete(id)
  return editors ?? {}
}

function keepEdit(id: string, editors: Editors, sentence: string) {
  if (shows(id)) {
    usePage.setState(editors)
    flagSaveError(sentence)
    return
  }
  waitingEdits.set(id, { ...waitingEdits.get(id), ...editors })
  const open = () => useApp.getState().openMeeting(id)
  showActionToast(sentence, 'error', { label: 'Open meeting', run: open })
}

/** Somebody who went on writing while the core was asked keeps what stands in the editor now. */
function latest<E extends keyof Editors>(id: string, editor: E) {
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
    keepEdit(
      meeting.id,
      { refusedTitle: titleEdit.text },
      "Couldn't save the new title — it's still the old one. Try again.",
    )
  }
}

export function editSummary(): void {
  const text = usePage.getState().meeting?.summary ?? ''
  usePage.setState({ summaryEdit: { original: text, text } })
}

export function typeSummary(text: string): void {
  const { summaryEdit } = usePage.getState()
  if (summaryEdit) usePage.setState({ summaryEdit: { ...summaryEdit, text } })
}

export function cancelSummary(): void {
  usePage.setState({ summaryEdit: null })
}

export async function saveSummary(): Promise<void> {
  const { meeting, summaryEdit } = usePage.getState()
  if (!meeting || !summaryEdit) return
  cancelSummary()
  const summary = summaryEdit.text.trim()
  // Better minutes may have come while the editor was open. They are only replaced by what somebody typed, for a text
  // that is saved here counts as the user's own and is never written again.
  if (summary === (meeting.summary ?? '') || summaryEdit.text === summaryEdit.original) return

  showMeeting({ ...meeting, summary: summary || undefined, summaryDraft: undefined })
  try {
    await ombrel.meetings.setSummary(meeting.id, summary)
  } catch {
    const now = usePage.getState().meeting
    if (now?.id === meeting.id && (now.summary ?? '') === summary) {
      showMeeting({ ...now, summary: meeting.summary, summaryDraft: meeting.summaryDraft })
    }
    keepEdit(
      meeting.id,
      { summaryEdit: latest(meeting.id, 'summaryEdit') ?? summaryEdit },
      "Couldn't save the summary edit. Your text is kept in the editor — try again.",
    )
  }
}

export function editNotes(): void {
  usePage.setState({ isEditingNotes: true })
}

let waitingSave: ReturnType<typeof setTimeout>

export function typeNotes(notes: string): void {
  usePage.setState({ notes, hasUnsavedNotes: true })
  clearTimeout(waitingSave)
  // Whoever writes for an hour must not lose it with the window.
  waitingSave = setTimeout(storeNotes, SAVE_AFTER_MS)
}

export async function saveNotes(): Promise<void> {
  usePage.setState({ isEditingNotes: false })
  await storeNotes()
}

async function storeNotes(): Promise<void> {
  const { id, notes, hasUnsavedNotes } = usePage.getState()
  if (!id || notes === null || !hasUnsavedNotes) return
  usePage.setState({ hasUnsavedNotes: false })
  remember(notesCache, id, notes)
  try {
    await ombrel.recording.saveNotes(id, notes)
  } catch {
    keepEdit(
      id,
      { notes: latest(id, 'notes') ?? notes, hasUnsavedNotes: true, isEditingNotes: true },
      "Couldn't save your notes. They're kept in the editor — try again.",
    )
  }
}

/** Takes over what another window makes of the notes. */
export function takeChangedNotes({ id, text }: { id: string; text: string }): void {
  const { notes, hasUnsavedNotes } = usePage.getState()
  if (!shows(id)) return
  const before = notesCache.get(id) ?? ''
  remember(notesCache, id, text)
  usePage.setState({ notes: hasUnsavedNotes ? mergeNotes(before, notes ?? '', text) : text })
}

/** Reads the notes of a meeting that was just opened. */
export async function loadNotes(id: string): Promise<void> {
  const before = usePage.getState().notes
  try {
    const notes = await ombrel.recording.readNotes(id)
    const now = usePage.getState()
    // Somebody who wrote in the meantime knows better.
    if (shows(id) && (now.hasUnsavedNotes || now.notes !== before)) return
    remember(notesCache, id, notes)
    changePage(id, { notes })
  } catch {
    if (shows(id)) usePage.setState(({ notes }) => ({ notes: notes ?? '' }))
  }
}
