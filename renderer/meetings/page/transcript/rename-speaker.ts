import type { RenameSpeakerResult } from '../../../../src/shared/contract/meetings.ts'
import { isLive } from '../../../../src/shared/meetings/meeting-status.ts'
import { showActionToast, showUndoToast } from '../../../app/toast.tsx'
import { ombrel } from '../../../ombrel.ts'
import { refreshPicks } from '../actions/picks.ts'
import { showMeeting, showSaveError, shows, usePage } from '../page-state.ts'
import { regenerateSummary } from '../summary/request-summary.ts'

/** Renames the speaker who is called `label` in the transcript, and tells the user where else the name has changed. */
export async function renameSpeaker(label: string, typed: string, id = usePage.getState().id): Promise<void> {
  const name = typed.trim()
  if (!id || !name || name === label) return
  try {
    const result = await ombrel.meetings.renameSpeaker(id, label, name)
    const meeting = await ombrel.meetings.get(id)
    // Action items are identified by their words, in which the name may have changed.
    if (shows(id)) await refreshPicks()
    if (!shows(id)) return
    if (meeting) showMeeting(meeting)
    // A new summary would overwrite what the user has changed in it.
    const isReplaceable = meeting?.summary && !meeting.summaryEdited && !isLive(meeting)
    if (result.isOnlyInTranscript && isReplaceable) {
      showActionToast(`Renamed to ${name} — regenerate the summary to use the name?`, 'success', {
        label: 'Regenerate',
        run: () => void regenerateSummary(id),
      })
    } else if (result.isOnlyInTranscript) showActionToast(reach(result, label, name))
    else showUndoToast(reach(result, label, name), { undo: () => renameSpeaker(name, label, id) })
  } catch {
    if (shows(id)) showSaveError("Couldn't rename the speaker — try again.")
    else showActionToast("Couldn't rename the speaker. Open the meeting and try again.", 'error')
  }
}

function reach(
  { isOnlyInTranscript, isEverywhere, isInSummary }: RenameSpeakerResult,
  label: string,
  name: string,
) {
  if (isOnlyInTranscript) return `Renamed to ${name}`
  if (isEverywhere && isInSummary) {
    return `${label} → ${name} everywhere: transcript, summary, Knowledge, and future meetings.`
  }
  if (isEverywhere) return `${label} → ${name} across all meetings, Knowledge, and future transcripts.`
  if (isInSummary) return `${label} → ${name} in this meeting's transcript and summary.`
  return `${label} → ${name} in this meeting.`
}
