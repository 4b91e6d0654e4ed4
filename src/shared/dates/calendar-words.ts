// The words for days and months, as people write them.

/** From Sunday, as dates number them. */
export const WEEKDAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
export const WEEKDAYS = WEEKDAY_NAMES.map((name) => name.slice(0, 3))
export const CHINESE_WEEKDAYS = '日一二三四五六'

/**
 * "周三", "星期天"; the group is the character of the day. The week's schedule (周日程) is no Sunday, its weather (周天气)
 * neither, and three meetings of a week (周三个会) are no Wednesday.
 */
export const CHINESE_WEEKDAY =
  '(?:周|星期|礼拜)([一二三四五六日天])(?!个(?!人)|(?<=日)[程历志]|(?<=天)气|(?<=一)(?:共(?!同)|直(?!接)))'

/** From 0, Sunday, for the character that CHINESE_WEEKDAY has found: 周日 and 周天 are one day. */
export const chineseWeekday = (character: string) => Math.max(0, CHINESE_WEEKDAYS.indexOf(character))

export const WORKDAYS = [1, 2, 3, 4, 5]

/** Whether these are the days from Monday to Friday, and no others. */
export function isWorkWeek(days: number[]): boolean {
  return days.length === WORKDAYS.length && WORKDAYS.every((day) => days.includes(day))
}

const ORDINAL_ENDINGS: Record<string, string> = { one: 'st', two: 'nd', few: 'rd' }

/** "1st", "22nd"; the last of a month is -1 in the timing of a task. */
export function ordinal(place: number): string {
  if (place === -1) return 'last'
  return `${place}${ORDINAL_ENDINGS[new Intl.PluralRules('en', { type: 'ordinal' }).select(place)] ?? 'th'}`
}

/** The whole names, since "decided 3 things" is no day in December. */
export const MONTH_NAME =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)'

export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** From 1, for what MONTH_NAME has found. */
export function monthNumber(name: string): number {
  const start = name.slice(0, 3).toLowerCase()
  return MONTHS.findIndex((month) => month.toLowerCase() === start) + 1
}
