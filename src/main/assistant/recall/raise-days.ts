import { type DateWindow, isInWindow } from '../../../shared/dates/date-window.ts'

/** If nothing was found from the days that a question names, this many of their latest items stand in. */
const STANDING_IN = 3

/** Puts what is from the days that a question names before everything else that was found for it. */
export function raiseDays<Item extends { at: number }>(
  found: Item[],
  latestFirst: Item[],
  window: DateWindow | null,
): Item[] {
  if (!window) return found
  const isFromThen = ({ at }: Item) => isInWindow(window, at)
  const { fromThen = latestFirst.filter(isFromThen).slice(0, STANDING_IN), others = [] } = Object.groupBy(
    found,
    (item) => (isFromThen(item) ? 'fromThen' : 'others'),
  )
  return [...fromThen, ...others]
}
