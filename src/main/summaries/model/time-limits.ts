// How long each kind of model may take for a prompt with this many characters.

const MINUTE_MS = 60_000
const MOST_MS = 10 * MINUTE_MS

export function fullTimeoutMs(chars: number): number {
  return Math.min(MOST_MS, 3 * MINUTE_MS + Math.ceil(chars / 15_000) * MINUTE_MS)
}

export function agentTimeoutMs(chars: number): number {
  return Math.min(MOST_MS, fullTimeoutMs(chars) + MINUTE_MS)
}

/** The limit for a draft is shorter, since the user is waiting for it. */
export function draftTimeoutMs(chars: number): number {
  return Math.min(3 * MINUTE_MS, MINUTE_MS + Math.ceil(chars / 20_000) * 15_000)
}
