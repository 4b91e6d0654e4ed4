import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

const TEXTS = {
  en: {
    gone: "This meeting isn't in Meetings any more — the page is all that's left.",
    failed: "Couldn't open the meeting — try again.",
  },
  zh: {
    gone: '「会议」里已经没有这场会议了——只剩下这个页面。',
    failed: '没能打开这场会议，请重试。',
  },
}

/** Opens the meeting that a page belongs to. */
export async function openMeetingOf({ relPath, title, heldAt }: WikiPageMeta): Promise<void> {
  const name = relPath.replace(/^.*\/|\.md$/g, '')
  const plain = (text: string) => text.trim().toLowerCase()
  // The name of a page is made from the id of its meeting. It may lack the day, so meetings of different days can have the same
  // name.
  const isNamed = ({ id }: MeetingListItem) => id.endsWith(`/${name}`) || id.replace('/', '_') === name
  const isFromThen = ({ startedAt }: MeetingListItem) => Date.parse(startedAt) === heldAt
  try {
    const meetings = await ombrel.meetings.list()
    const meeting =
      meetings.find((other) => isNamed(other) && isFromThen(other)) ??
      meetings.find(isNamed) ??
      meetings.find((other) => plain(other.title) === plain(title))
    if (meeting) useApp.getState().openMeeting(meeting.id)
    else showActionToast(TEXTS[languageNow()].gone, 'error')
  } catch {
    showActionToast(TEXTS[languageNow()].failed, 'error')
  }
}
