import type { CalendarRequests } from '../../../shared/contract/calendar.ts'
import { onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { freshGoogleCalendarChoices } from '../../calendar/google-calendars.ts'
import { getUpcoming, setChosenCalendars, setSource } from '../../calendar/upcoming.ts'
import { getCalendarSource } from '../../foundation/settings.ts'
import { recordEvent } from '../../recording/offers/offered-starts.ts'
import type { HandlersOf } from './handlers.ts'

export const calendarHandlers: HandlersOf<CalendarRequests> = {
  'calendar:getSource': getCalendarSource,
  'calendar:setSource': (input) => setSource(text(record(input).source)),
  'calendar:upcoming': () => getUpcoming(),
  'calendar:refresh': () => getUpcoming(true),
  'calendar:calendars': freshGoogleCalendarChoices,
  'calendar:setCalendars': (ids) => setChosenCalendars(texts(ids)),
  'calendar:record': (event) => {
    const { title, meetingUrl } = record(event)
    return recordEvent({ title: text(title), meetingUrl: onlyText(meetingUrl) })
  },
}
