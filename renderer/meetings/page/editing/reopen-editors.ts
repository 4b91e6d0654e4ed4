// Brings back what the user has typed on a meeting's page but the core has not stored. The editors open with it when the user
// returns to the meeting, and at once when saving has failed.

import { textIn } from '../../../../src/shared/interface-language.ts'
import { notesAtCore, takeNotes } from '../../../app/recording/notes-at-core.ts'
import { useApp } from '../../../app/store.ts'
import { showActionToast } from '../../../app/toast.tsx'
import { languageNow } from '../../../ui/language.ts'
import { keepEdits, type UnsavedEdits, unsavedEdits } from '../../unsaved-edits.ts'
import { changePage, type Page, showSaveError, shows, usePage } from '../page-state.ts'

/** Returns the state of the editors in which a meeting has unsaved text. */
export function unsavedEditors(id: string): Partial<Page> {
  const edits = unsavedEdits(id)
  // If the text comes from an earlier window, this one doesn't know yet which notes the core had at that time.
  if (edits.notesBefore !== undefined && !notesAtCore(id)) takeNotes(id, edits.notesBefore, '')
  return editorsWith(edits)
}

function editorsWith({ notesBefore: _, ...edits }: UnsavedEdits): Partial<Page> {
  return edits.notes === undefined ? edits : { ...edits, hasUnsavedNotes: true, isEditingNotes: true }
}

/** Puts text that could not be saved back into its editor, even if the page shows another meeting by now. */
export function returnToEditor(id: string, edits: UnsavedEdits, sentence: string): void {
  keepEdits(id, edits)
  changePage(id, editorsWith(edits))
  tellNotSaved(id, sentence)
}

/** Says on the page of the meeting that something could not be saved. If it shows another one by now, a toast leads back. */
export function tellNotSaved(id: string, sentence: string): void {
  if (shows(id)) {
    showSaveError(sentence)
    return
  }
  const open = () => useApp.getState().openMeeting(id)
  showActionToast(sentence, 'error', {
    label: textIn(languageNow(), { en: 'Open meeting', zh: '打开会议' }),
    run: open,
  })
}

/** Returns what is in the editor now, since the user may have typed more while the core was saving. */
export function typedSince<Editor extends 'summaryEdit' | 'notes'>(id: string, editor: Editor) {
  return shows(id) ? usePage.getState()[editor] : null
}
