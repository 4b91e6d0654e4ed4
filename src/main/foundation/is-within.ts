/** Returns whether a moment is less than `ms` away, mostly in the past. It lies in the future after the clock was set back. */
export function isWithin(ms: number, moment = 0): boolean {
  return Math.abs(Date.now() - moment) < ms
}
