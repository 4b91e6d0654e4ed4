import type { OpenAction } from '../../src/shared/contract/meetings.ts'
import { counted } from '../../src/shared/counts.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const COMMITMENT_MAX_AGE_DAYS = 7

/** Whole periods of 24 hours since then; 0 without a date. */
function daysAgo(startedAt: string | undefined): number {
  const started = Date.parse(startedAt ?? '')
  return Number.isNaN(started) ? 0 : Math.max(0, Math.floor((Date.now() - started) / DAY_MS))
}

export function ageLabel(startedAt: string): string {
  const days = daysAgo(startedAt)
  return days === 0 ? 'today' : `${counted(days, 'day')} ago`
}

/** Older commitments are no longer pressed on the user: their meeting's page keeps them. */
export function isFresh({ startedAt }: OpenAction): boolean {
  return daysAgo(startedAt) <= COMMITMENT_MAX_AGE_DAYS
}
