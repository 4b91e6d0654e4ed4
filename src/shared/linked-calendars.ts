/** The calendars that the user can link, as people call them. */
export const CALENDAR_NAMES = { apple: 'Apple Calendar', google: 'Google Calendar' }

export type LinkedCalendar = keyof typeof CALENDAR_NAMES

export function isLinkedCalendar(source: unknown): source is LinkedCalendar {
  return typeof source === 'string' && Object.hasOwn(CALENDAR_NAMES, source)
}
