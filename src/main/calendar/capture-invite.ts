import { isAutoMeetingTitle, UNTITLED_EVENT } from '../../shared/meetings/meeting-titles.ts'
import { errMsg, excerpt, inOneLine } from '../../shared/text.ts'
import { storeInvite } from '../meetings/invite.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { setMeetingTitle } from '../meetings/meeting-store.ts'
import { pushToAll } from '../windows/push.ts'
import { EVENT_SOURCES } from './event-sources.ts'
import { isCalled, pickEvent } from './pick-event.ts'
import { getUpcoming } from './upcoming.ts'

const TITLE_CHARS = 120

/** Keeps with a meeting that has just begun which event of the calendar it is, and names it after that. Never fails. */
export async function captureInvite(id: string, title: string): Promise<void> {
  try {
    const { source, events } = await getUpcoming()
    if (source === 'off') return
    const now = Date.now()
    const withPeople = await EVENT_SOURCES[source].addPeople?.(events, now)
    const event = pickEvent(withPeople ?? events, now, title)
    if (!event) return
    storeInvite(id, {
      eventId: event.id,
      title: event.title,
      startISO: event.startISO,
      isTitled: isCalled(event, title) && !isAutoMeetingTitle(title),
      invitees: event.invitees!,
    })
    // The calendar can take a minute to answer, and the user may have named the meeting meanwhile.
    const isUnnamed = isAutoMeetingTitle(readSession(folderForId(id))?.title ?? '')
    if (!isUnnamed || event.title === UNTITLED_EVENT) return
    await setMeetingTitle(id, excerpt(inOneLine(event.title), 0, TITLE_CHARS))
    // Lists of meetings load anew and show the name.
    pushToAll('meetings:summaryUpdated', { id })
  } catch (error) {
    console.warn(`[calendar] the event of a recording was not kept: ${errMsg(error)}`)
  }
}
