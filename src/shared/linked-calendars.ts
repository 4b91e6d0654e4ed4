/** The calendars that the user can link, as people call them. */
export const CALENDAR_NAMES = {
  apple: { en: 'Apple Calendar', zh: '苹果日历' },
  google: { en: 'Google Calendar', zh: 'Google 日历' },
}

export type LinkedCalendar = keyof typeof CALENDAR_NAMES

export function isLinkedCalendar(source: unknown): source is LinkedCalendar {
  return typeof source === 'string' && Object.hasOwn(CALENDAR_NAMES, source)
}
