/**
 * Returns whether a moment is less than `ms` away. It usually lies in the past, but in the future if the clock was set
 * back.
 */
export function isWithin(ms: number, moment = 0): boolean {
  return Math.abs(Date.now() - moment) < ms
}
