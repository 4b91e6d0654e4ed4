import { isAutoMeetingTitle, UNTITLED_EVENT } from '../../shared/meetings/meeting-titles.ts'
import { errMsg, excerpt, inOneLine } from '../../shared/text.ts'
import { storeInvite } from '../meetings/invite.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { setMeetingTitle } from '../meetings/meeting-store.ts'
import { pushToAll } from '../windows/push.ts'
import { EVENT_SOURCES } from './event-sources.ts'
import { isCalled, pickEvent } from './pick-event.ts'
import { getUpcomingCopies } from './upcoming.ts'

const TITLE_CHARS = 120

/**
 * Finds the calendar event of a recording that has just begun, stores it with the meeting, and gives the meeting its
 * title if it has none. Never throws.
 */
export async function findEventOfRecording(id: string, title: string): Promise<void> {
  try {
    const { source, events } = await getUpcomingCopies()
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
    // The calendar can take a minute to answer. In the meantime, the user may have given the meeting a title.
    const isUnnamed = isAutoMeetingTitle(readSession(folderForId(id))?.title ?? '')
    if (!isUnnamed || event.title === UNTITLED_EVENT) return
    await setMeetingTitle(id, excerpt(inOneLine(event.title), 0, TITLE_CHARS))
    // Lists of meetings load again on this event, and then show the title.
    pushToAll('meetings:summaryUpdated', { id })
  } catch (error) {
    console.warn(`[calendar] the event of a recording was not kept: ${errMsg(error)}`)
  }
}
