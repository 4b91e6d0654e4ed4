// Changes the summary of the meeting. An edited summary is shown at once. If the core can't save it, the old one returns, and the
// editor opens again with what was typed.

import { keyPointsFirst } from '../../../../src/shared/meetings/summary-anchors.ts'
import { useApp } from '../../../app/store.ts'
import { showUndoToast } from '../../../app/toast.tsx'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { forgetEdits, keepEdits, unsavedEdits } from '../../unsaved-edits.ts'
import { showMeeting, shows, usePage } from '../page-state.ts'
import { returnToEditor, typedSince } from './reopen-editors.ts'

const TEXTS = {
  en: {
    discarded: 'Summary edit discarded',
    notSaved: "Couldn't save the summary edit. Your text is kept in the editor — try again.",
  },
  zh: { discarded: '已放弃对纪要的修改', notSaved: '没能保存对纪要的修改。文字还在编辑框里——再试一次。' },
}

export function editSummary(): void {
  // The page shows the key points first, so the editor does too.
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

function closeEditor(): void {
  const { id } = usePage.getState()
  if (id) forgetEdits(id, ['summaryEdit'])
  usePage.setState({ summaryEdit: null })
}

/** Closes the editor without saving. A toast offers to bring the text back. */
export function discardSummary(): void {
  const { id, summaryEdit } = usePage.getState()
  closeEditor()
  if (!id || !summaryEdit || summaryEdit.text === summaryEdit.original) return
  const bringBack = () => {
    keepEdits(id, { summaryEdit })
    if (shows(id)) usePage.setState({ summaryEdit })
    else useApp.getState().openMeeting(id)
  }
  showUndoToast(TEXTS[languageNow()].discarded, { undo: bringBack })
}

export async function saveSummary(): Promise<void> {
  const { meeting, summaryEdit } = usePage.getState()
  if (!meeting || !summaryEdit) return
  const summary = summaryEdit.text.trim()
  // If nothing was typed, nothing is saved. Ombrel may have written a better summary since the editor opened, and it never replaces
  // a summary that was saved here.
  if (summary === (meeting.summary ?? '') || summaryEdit.text === summaryEdit.original) return closeEditor()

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
    // An editor that was opened in the meantime began with the refused text as its original. Only the older original shows that
    // this text is still to be saved.
    const { text } = typedSince(meeting.id, 'summaryEdit') ?? summaryEdit
    returnToEditor(meeting.id, { summaryEdit: { ...summaryEdit, text } }, TEXTS[languageNow()].notSaved)
  }
}
