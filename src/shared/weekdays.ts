/** From Sunday, as dates number them. */
export const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

export const WORKDAYS = [1, 2, 3, 4, 5]

/** Whether these are the days from Monday to Friday, and no others. */
export function isWorkWeek(days: number[]): boolean {
  return days.length === WORKDAYS.length && WORKDAYS.every((day) => days.includes(day))
}
