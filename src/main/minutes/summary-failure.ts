// Why a meeting has no summary yet, and how long it is tried for.

import type { FinalizeResult } from '../../shared/contract/meetings.ts'

export type SummaryFailure = NonNullable<FinalizeResult['reason']>

/** Whether the user has to sign in, the gateway refuses for now, or something else failed. */
export function classifySummaryFailure(message: string): SummaryFailure {
  const status = /\bHTTP (\d{3})\b/.exec(message)?.[1]
  if (status === '401' || status === '403') return 'auth'
  if (status === '429' || /quota|allowance/i.test(message)) return 'refused'
  // A status says more than the words after it: a 400 may well speak of an "auth header".
  if (status) return 'error'
  if (/429|rate limit/i.test(message)) return 'refused'
  return /\b401\b|sign.?in\b|signed out|unauthori[sz]ed|authentication/i.test(message) ? 'auth' : 'error'
}

const DAY_MS = 24 * 60 * 60 * 1000

/** Whether a meeting has waited so long for its summary that nobody tries any more. */
export function pendingExpired(entry: { since: number; notified?: SummaryFailure }): boolean {
  if (entry.notified === 'refused') return false
  const days = entry.notified === 'auth' ? 14 : 3
  return Date.now() - entry.since >= days * DAY_MS
}
