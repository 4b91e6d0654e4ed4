/*
 * Starts an untitled recording in the usual language, unless a session is active or a recording is
 * running, in which case the live window is shown. The popover is hidden only after the start has
 * succeeded.
 */
import { UNTITLED_MEETING } from '../../shared/meetings/meeting-titles.ts'
import { isStartCancelled } from '../../shared/meetings/start-cancelled.ts'
import { runningWork } from '../foundation/running-work.ts'
import { usualMeetingLanguage } from '../recording/start-session.ts'
import { startRecording } from '../recording/start-stop.ts'
import { getActiveSession } from '../service/active-session.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { hidePopover } from '../windows/popover.ts'

let quickStartInFlight = false

/** Starts a recording at once, or shows the one that is running. For the shortcut `RECORD_KEYS`. */
export async function quickRecord(): Promise<void> {
  if ((await getActiveSession()) || runningWork.isRecording) return showLiveWindow()
  // There is no `await` between this check and setting the flag, so of two quick presses that both
  // found no session, only the first starts a recording.
  if (quickStartInFlight) return
  quickStartInFlight = true
  try {
    const language = usualMeetingLanguage()
    await startRecording({ title: UNTITLED_MEETING, language, source: 'shortcut' })
    hidePopover()
  } catch (error) {
    if (!isStartCancelled(error)) console.error('[shortcut] quick record failed:', error)
  } finally {
    quickStartInFlight = false
  }
}
