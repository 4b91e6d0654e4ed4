import type { OpenAction } from '../../src/shared/contract/meetings.ts'
import { counted } from '../../src/shared/counts.ts'
import { daysFromToday } from '../../src/shared/dates/due-dates.ts'
import { localDateStamp } from '../../src/shared/text.ts'

const COMMITMENT_MAX_AGE_DAYS = 7

/** By the calendar: what was said last night is of yesterday. 0 without a date. */
function daysAgo(startedAt: string | undefined): number {
  const started = new Date(startedAt ?? '')
  return Number.isNaN(started.getTime()) ? 0 : Math.max(0, -daysFromToday(localDateStamp(started)))
}

export function ageLabel(startedAt: string): string {
  const days = daysAgo(startedAt)
  return days === 0 ? 'today' : `${counted(days, 'day')} ago`
}

/** Older commitments are no longer pressed on the user: their meeting's page keeps them. */
export function isFresh({ startedAt }: OpenAction): boolean {
  return daysAgo(startedAt) <= COMMITMENT_MAX_AGE_DAYS
}
