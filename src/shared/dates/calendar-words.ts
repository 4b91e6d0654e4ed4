// The words for days and months, as people write them.

/** The days begin with Sunday, like the numbers that `Date` has for them. */
export const WEEKDAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
export const WEEKDAYS = WEEKDAY_NAMES.map((name) => name.slice(0, 3))

/** Find the whole and the short names of weekdays. */
export const WEEKDAY_NAME = `(?:${WEEKDAY_NAMES.join('|')})`
export const SHORT_WEEKDAY_NAME = '(?:mon|tues?|weds?|thu(?:rs?)?|fri|sat|sun)'

/** The number of the day that one of them has found, from 0 for Sunday. */
export const weekdayNumber = (name: string) =>
  WEEKDAYS.findIndex((short) => name.toLowerCase().startsWith(short.toLowerCase()))

export const CHINESE_WEEKDAYS = '日一二三四五六'

/**
 * Finds "周三" or "星期天"; the group is the character of the day. Some longer words only look like a day: the week's schedule
 * (周日程) and its weather (周天气) are no Sunday, and three meetings of a week (周三个会) are no Wednesday.
 */
export const CHINESE_WEEKDAY =
  '(?:周|星期|礼拜)([一二三四五六日天])(?!个(?!人)|(?<=日)[程历志]|(?<=天)气|(?<=一)(?:共(?!同)|直(?!接)))'

/** The number of the day that CHINESE_WEEKDAY has found, from 0 for Sunday, which is both 周日 and 周天. */
export const chineseWeekday = (character: string) => Math.max(0, CHINESE_WEEKDAYS.indexOf(character))

/** The words of any language for tomorrow and the day after, for next week and next month, and for the days of the week. */
export function daysToComeIn(language: string): string[] {
  const ahead = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'long' })
  return [
    ...[1, 2].map((days) => ahead.format(days, 'day')),
    ...(['week', 'month'] as const).map((unit) => ahead.format(1, unit)),
    ...[1, 2, 3, 4, 5, 6, 7].map((day) => weekday.format(new Date(2024, 0, day))),
  ]
}

export const WORKDAYS = [1, 2, 3, 4, 5]

/** Whether these are the days from Monday to Friday, and no others. */
export function isWorkWeek(days: number[]): boolean {
  return days.length === WORKDAYS.length && WORKDAYS.every((day) => days.includes(day))
}

const ORDINAL_ENDINGS: Record<string, string> = { one: 'st', two: 'nd', few: 'rd' }

/** "1st" for 1, "22nd" for 22, and "last" for -1, as the timing of scheduled tasks has it. */
export function ordinal(place: number): string {
  if (place === -1) return 'last'
  return `${place}${ORDINAL_ENDINGS[new Intl.PluralRules('en', { type: 'ordinal' }).select(place)] ?? 'th'}`
}

/** Finds the short or the whole name of a month, but no other word with this beginning: "decided 3 things" names no day. */
export const MONTH_NAME =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)'

export const MONTH_NAMES =
  'January February March April May June July August September October November December'.split(' ')
export const MONTHS = MONTH_NAMES.map((name) => name.slice(0, 3))

/** The number of the month that MONTH_NAME has found, from 1 for January. */
export function monthNumber(name: string): number {
  const start = name.slice(0, 3).toLowerCase()
  return MONTHS.findIndex((month) => month.toLowerCase() === start) + 1
}
