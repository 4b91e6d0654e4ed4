// Changes the title of the meeting. A new title is shown at once. If the core can't save it, the old one returns, and the editor
// begins with the new one the next time.

import { textIn } from '../../../../src/shared/interface-language.ts'
import { shownTitle } from '../../../../src/shared/meetings/shown-title.ts'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { forgetEdits } from '../../unsaved-edits.ts'
import { showMeeting, usePage } from '../page-state.ts'
import { returnToEditor } from './reopen-editors.ts'

export function editTitle(): void {
  const { meeting, refusedTitle } = usePage.getState()
  if (!meeting) return
  const title = shownTitle(meeting.title, languageNow())
  usePage.setState({ titleEdit: { original: title, text: refusedTitle ?? title } })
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

const NOT_SAVED = {
  en: "Couldn't save the new title — it's still the old one. Try again.",
  zh: '没能保存新标题——现在还是原来的。再试一次。',
}

export async function saveTitle(): Promise<void> {
  const { meeting, titleEdit } = usePage.getState()
  if (!meeting || !titleEdit) return
  cancelTitle()
  const title = titleEdit.text.trim()
  // If nothing was typed, nothing is saved: Ombrel may have found a better title since the editor opened.
  if (!title || title === meeting.title || titleEdit.text === titleEdit.original) return

  showMeeting({ ...meeting, title })
  try {
    await ombrel.meetings.setTitle(meeting.id, title)
  } catch {
    const now = usePage.getState().meeting
    if (now?.id === meeting.id && now.title === title) showMeeting({ ...now, title: meeting.title })
    returnToEditor(meeting.id, { refusedTitle: titleEdit.text }, textIn(languageNow(), NOT_SAVED))
  }
}
