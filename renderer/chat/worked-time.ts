const SECOND_MS = 1000

/** Returns "45s" or "3m 07s". */
export function workedFor(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / SECOND_MS)
  const rest = String(seconds % 60).padStart(2, '0')
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${rest}s`
}
