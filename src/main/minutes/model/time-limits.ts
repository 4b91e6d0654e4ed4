// How long an engine may take for a prompt of this many characters.

const MINUTE_MS = 60_000
const MOST_MS = 10 * MINUTE_MS

export function proTimeoutMs(chars: number): number {
  return Math.min(MOST_MS, 3 * MINUTE_MS + Math.ceil(chars / 15_000) * MINUTE_MS)
}

export function cliTimeoutMs(chars: number): number {
  return Math.min(MOST_MS, proTimeoutMs(chars) + MINUTE_MS)
}

/** The user waits for the draft. */
export function draftTimeoutMs(chars: number): number {
  return Math.min(3 * MINUTE_MS, MINUTE_MS + Math.ceil(chars / 20_000) * 15_000)
}
