import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'

const SEARCHED = 500

/** Opens the meeting of which a page tells. */
export async function openMeetingOf({ relPath, title }: WikiPageMeta): Promise<void> {
  const name = relPath.replace(/^.*\/|\.md$/g, '')
  const plain = (text: string) => text.trim().toLowerCase()
  try {
    const meetings = await ombrel.meetings.list(SEARCHED)
    const meeting =
      meetings.find(({ id }) => id.endsWith(`/${name}`)) ??
      meetings.find((other) => plain(other.title) === plain(title))
    if (meeting) useApp.getState().openMeeting(meeting.id)
    else showActionToast("This meeting isn't in Meetings any more — the page is all that's left.", 'error')
  } catch {
    showActionToast("Couldn't open the meeting — try again.", 'error')
  }
}
