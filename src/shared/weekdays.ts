/** From Sunday, as dates number them. */
export const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/**
 * "周三", "星期天"; the group is the character of the day. The week's schedule (周日程) is no Sunday, its weather (周天气)
 * neither, and three meetings of a week (周三个会) are no Wednesday.
 */
export const CHINESE_WEEKDAY =
  '(?:周|星期|礼拜)([一二三四五六日天])(?!个(?!人)|(?<=日)[程历志]|(?<=天)气|(?<=一)(?:共(?!同)|直(?!接)))'

export const WORKDAYS = [1, 2, 3, 4, 5]

/** Whether these are the days from Monday to Friday, and no others. */
export function isWorkWeek(days: number[]): boolean {
  return days.length === WORKDAYS.length && WORKDAYS.every((day) => days.includes(day))
}
