import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { dayOf, shiftDay } from '../../shared/dates/days.ts'
import { eventStart } from '../../shared/dates/event-times.ts'
import { isEndedByUser } from '../../shared/meetings/meeting-status.ts'
import { isAutoMeetingTitle, UNTITLED_EVENT } from '../../shared/meetings/meeting-titles.ts'
import { errMsg, excerpt, inOneLine } from '../../shared/text.ts'
import { readInvite, storeInvite } from '../meetings/invite.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { newestIds, setMeetingTitle } from '../meetings/meeting-store.ts'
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
    const isTitled = (event: CalendarEvent) => isCalled(event, title) && !isAutoMeetingTitle(title)
    const isOver = endedEvents(now)
    const open = events.filter((event) => isTitled(event) || !isOver(event))
    const withPeople = await EVENT_SOURCES[source].addPeople?.(open, now)
    const event = pickEvent(withPeople ?? open, now, title)
    if (!event) return
    storeInvite(id, {
      eventId: event.id,
      title: event.title,
      startISO: event.startISO,
      isTitled: isTitled(event),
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

/**
 * Returns a function that tells whether the user has already recorded an event and ended that recording. Its time in the calendar
 * may still be running, but what is recorded next is another conversation, such as that among colleagues after the customer has left.
 */
function endedEvents(now: number): (event: CalendarEvent) => boolean {
  const yesterday = shiftDay(dayOf(now), -1)
  const ended: ReturnType<typeof readInvite>[] = []
  for (const id of newestIds()) {
    if (id.slice(0, 10) < yesterday) break
    const folder = folderForId(id)
    if (isEndedByUser(readSession(folder)?.ended_reason)) ended.push(readInvite(folder))
  }
  // The event may have been renamed since, or be in several calendars, each with an id of its own.
  return (event) =>
    ended.some(
      (invite) =>
        eventStart({ ...event, startISO: invite.startISO }) === eventStart(event) &&
        (invite.title === event.title || (invite.eventId ?? '') === event.id),
    )
}
