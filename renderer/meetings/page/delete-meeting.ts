import { friendlyError } from '../../app/error-text.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { removeMeeting } from '../list/known-meetings.ts'
import { flagSaveError, shows, usePage } from './page-state.ts'

/** Deletes the meeting that the page shows, and goes back to the list. */
export async function deleteThisMeeting(): Promise<void> {
  const { id, isDeleting } = usePage.getState()
  if (!id || isDeleting) return
  usePage.setState({ isDeleting: true })
  try {
    await removeMeeting(id)
  } catch (error) {
    const sentence = friendlyError(error, "Couldn't delete this meeting.")
    if (shows(id)) flagSaveError(sentence)
    else showActionToast(sentence, 'error')
    return
  } finally {
    usePage.setState({ isDeleting: false })
  }
  if (!shows(id)) return
  // Leaving the page would save them into a folder that is gone.
  usePage.setState({ hasUnsavedNotes: false })
  useApp.getState().closeMeeting()
}
