// Changes the title of the meeting. A new title is shown at once. If the core can't save it, the old one returns, and the editor
// begins with the new one the next time.

import { ombrel } from '../../../ombrel.ts'
import { showMeeting, usePage } from '../page-state.ts'
import { returnToEditor } from './reopen-editors.ts'
import { forgetEdits } from './unsaved-edits.ts'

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
  // If nothing was typed, nothing is saved: Ombrel may have found a better title since the editor opened.
  if (!title || title === meeting.title || titleEdit.text === titleEdit.original) return

  showMeeting({ ...meeting, title })
  try {
    await ombrel.meetings.setTitle(meeting.id, title)
  } catch {
    const now = usePage.getState().meeting
    if (now?.id === meeting.id && now.title === title) showMeeting({ ...now, title: meeting.title })
    returnToEditor(
      meeting.id,
      { refusedTitle: titleEdit.text },
      "Couldn't save the new title — it's still the old one. Try again.",
    )
  }
}
