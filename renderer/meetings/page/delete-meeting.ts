import { friendlyError } from '../../app/error-text.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { languageNow } from '../../ui/language.ts'
import { DELETION_TEXTS } from '../deletion-texts.ts'
import { removeMeeting } from '../known-meetings.ts'
import { showSaveError, shows, usePage } from './page-state.ts'

/** Deletes the meeting that the page shows, and goes back to the list. */
export async function deleteThisMeeting(): Promise<void> {
  const { id, isDeleting } = usePage.getState()
  if (!id || isDeleting) return
  usePage.setState({ isDeleting: true })
  try {
    await removeMeeting(id)
  } catch (error) {
    const sentence = friendlyError(error, DELETION_TEXTS[languageNow()].failed)
    if (shows(id)) showSaveError(sentence)
    else showActionToast(sentence, 'error')
    return
  } finally {
    usePage.setState({ isDeleting: false })
  }
  if (!shows(id)) return
  // Otherwise, leaving the page would save the notes into a folder that no longer exists.
  usePage.setState({ hasUnsavedNotes: false })
  useApp.getState().closeMeeting()
}
