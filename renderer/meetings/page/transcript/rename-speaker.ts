import type { RenameSpeakerResult } from '../../../../src/shared/contract/meetings.ts'
import { shownSpeaker } from '../../../../src/shared/meetings/display-speaker.ts'
import { isLive } from '../../../../src/shared/meetings/meeting-status.ts'
import { showActionToast, showUndoToast } from '../../../app/toast.tsx'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { refreshPicks } from '../actions/picks.ts'
import { tellNotSaved } from '../editing/reopen-editors.ts'
import { showMeeting, shows, usePage } from '../page-state.ts'
import { regenerateSummary } from '../summary/request-summary.ts'

const TEXTS = {
  en: {
    renamed: (name: string) => `Renamed to ${name}`,
    regenerate: 'Regenerate',
    offer: ' — regenerate the summary to use the name?',
    everywhere:
      ' in this summary, in all transcripts, on their page, and in future meetings. Other summaries and pages, and the journal, stay as they are.',
    acrossMeetings:
      ' in all transcripts, on their page, and in future meetings. Summaries, other pages and the journal stay as they are.',
    inSummary: " in this meeting's transcript and summary.",
    here: ' in this meeting.',
    failed: "Couldn't rename the speaker — try again.",
  },
  zh: {
    renamed: (name: string) => `已改名为 ${name}`,
    regenerate: '重写纪要',
    offer: '——要重写纪要，用上这个名字吗？',
    everywhere: '：这份纪要、所有转写、此人的页面和以后的会议都已改好。其他纪要、页面和日志保持原样。',
    acrossMeetings: '：所有转写、此人的页面和以后的会议都已改好。纪要、其他页面和日志保持原样。',
    inSummary: '：这场会议的转写和纪要都已改好。',
    here: '：这场会议里已改好。',
    failed: '没能给说话人改名——再试一次。',
  },
}

/**
 * Renames the speaker who is called `label` in the transcript, and tells the user where else the name has changed. Returns false if
 * that failed.
 */
export async function renameSpeaker(
  label: string,
  typed: string,
  id = usePage.getState().id,
): Promise<boolean> {
  const name = typed.trim()
  if (!id || !name || name === label) return true
  const texts = TEXTS[languageNow()]
  try {
    const result = await ombrel.meetings.renameSpeaker(id, label, name)
    const meeting = await ombrel.meetings.get(id)
    // Action items are identified by their words, in which the name may have changed.
    if (shows(id)) await refreshPicks()
    if (!shows(id)) return true
    if (meeting) showMeeting(meeting)
    // A new summary would overwrite what the user has changed in it.
    const isReplaceable = meeting?.summary && !meeting.summaryEdited && !isLive(meeting)
    if (result.isOnlyInTranscript && isReplaceable) {
      showActionToast(texts.renamed(name) + texts.offer, 'success', {
        label: texts.regenerate,
        run: () => void regenerateSummary(id),
      })
    } else if (result.isOnlyInTranscript) showActionToast(reach(result, label, name))
    else showUndoToast(reach(result, label, name), { undo: () => renameSpeaker(name, label, id) })
    return true
  } catch {
    tellNotSaved(id, texts.failed)
    return false
  }
}

function reach(
  { isOnlyInTranscript, isEverywhere, isInSummary }: RenameSpeakerResult,
  label: string,
  name: string,
): string {
  const language = languageNow()
  const { renamed, everywhere, acrossMeetings, inSummary, here } = TEXTS[language]
  if (isOnlyInTranscript) return renamed(name)
  const names = `${shownSpeaker(label, language)} → ${shownSpeaker(name, language)}`
  if (isEverywhere) return names + (isInSummary ? everywhere : acrossMeetings)
  return names + (isInSummary ? inSummary : here)
}
