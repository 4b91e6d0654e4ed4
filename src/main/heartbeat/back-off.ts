// How long work that nobody has asked for rests after a failure.

import { atLocal, shiftDay } from '../../shared/dates/days.ts'
import { errMsg, localDateStamp } from '../../shared/text.ts'
import { modelFailure } from '../gateway/model-failure.ts'

const MINUTE_MS = 60_000

export interface BackOff {
  isResting(): boolean
  rest(ms: number): void
  /** Rests for longer after each failure in a row. Returns what to log. */
  recordFailure(error: unknown): string
  recordSuccess(): void
}

/** When somebody who has used up their allowance can ask a model again. Allowances are renewed at midnight. */
export function nextAllowanceAt(): number {
  return atLocal(shiftDay(localDateStamp(), 1), 5)
}

/** `waits` are the minutes after the first, the second and each later failure in a row; the last one is repeated. */
export function createBackOff(waits: readonly number[]): BackOff {
  let failures = 0
  let rest = { from: 0, until: 0 }
  const restUntil = (until: number) => {
    rest = { from: Date.now(), until }
  }
  return {
    // If the clock was set back meanwhile, nobody knows how long the rest has lasted.
    isResting: () => Date.now() >= rest.from && Date.now() < rest.until,
    rest: (ms) => restUntil(Date.now() + ms),
    recordFailure(error) {
      const wait = waits[Math.min(failures, waits.length - 1)]! * MINUTE_MS
      failures++
      const hasNoAllowance = ['allowance', 'payment'].includes(modelFailure(error))
      restUntil(hasNoAllowance ? nextAllowanceAt() : Date.now() + wait)
      const minutes = Math.round((rest.until - Date.now()) / MINUTE_MS)
      return `failed (${failures} in a row), next try in ${minutes} min: ${errMsg(error)}`
    },
    recordSuccess() {
      failures = 0
    },
  }
}
