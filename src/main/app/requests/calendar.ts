/*
 * Answers the requests about the calendar: its source, the choice of calendars and the upcoming
 * events. `calendar:upcoming` and `calendar:refresh` share one function, and only the second
 * passes `true` to it.
 */
import type { CalendarRequests } from '../../../shared/contract/calendar.ts'
import { onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { freshGoogleCalendarChoices } from '../../calendar/google-calendars.ts'
import { getUpcoming, setChosenCalendars, setSource } from '../../calendar/upcoming.ts'
import { readSetting } from '../../foundation/settings.ts'
import { recordEvent } from '../../recording/offers/offered-starts.ts'
import type { HandlersOf } from './handlers.ts'

export const calendarHandlers: HandlersOf<CalendarRequests> = {
  'calendar:getSource': () => readSetting('calendar').source,
  'calendar:setSource': (input) => setSource(text(record(input).source)),
  'calendar:upcoming': () => getUpcoming(),
  'calendar:refresh': () => getUpcoming(true),
  'calendar:calendars': freshGoogleCalendarChoices,
  'calendar:setCalendars': (ids) => setChosenCalendars(texts(ids)),
  'calendar:record': (event) => {
    // Only the title and the address of the meeting are taken from the event; its other fields
    // don't reach the recording.
    const { title, meetingUrl } = record(event)
    return recordEvent({ title: text(title), meetingUrl: onlyText(meetingUrl) })
  },
}
