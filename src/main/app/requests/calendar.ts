import type { CalendarRequests } from '../../../shared/contract/calendar.ts'
import { onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { freshGoogleCalendarChoices } from '../../calendar/google-calendars.ts'
import { getUpcoming, setChosenCalendars, setSource } from '../../calendar/upcoming.ts'
import { getCalendarSource } from '../../foundation/settings.ts'
import { dismissBanner, expireBanner } from '../../recording/offers/call-detector.ts'
import { recordEvent, startFromBanner } from '../../recording/offers/offered-starts.ts'
import { closeBanner, getBannerPayload } from '../../windows/banner-window.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

export const calendarHandlers: HandlersOf<CalendarRequests> = {
  'banner:info': getBannerPayload,
  'banner:openChat': () => {
    sendToMainWindow('open-chat')
    closeBanner()
  },
  'banner:openNotes': () => {
    const shown = getBannerPayload()
    if (shown.kind === 'notes') sendToMainWindow('open-meeting-share', shown.meetingId)
    closeBanner()
  },
  'banner:start': startFromBanner,
  'banner:dismiss': dismissBanner,
  'banner:expire': expireBanner,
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
