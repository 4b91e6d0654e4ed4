// What the gateway has counted this month, and how much of it the user's plan allows.

import type { Usage } from '../../src/shared/contract/gateway.ts'

export type Meter = NonNullable<NonNullable<Usage['providers']>[string]>

/** The gateway sends a number as high as this for what has no limit. */
const UNLIMITED = 1e15

interface PlanUsage {
  hours: number
  /** Null when there is no limit. */
  hoursLimit: number | null
  meetings: number
  meetingsLimit: number | null
}

export function planUsage({ providers }: Usage): PlanUsage {
  const seconds = providers?.deepgram
  const meetings = providers?.['ombrel-note']
  const secondsLimit = limitOf(seconds)
  return {
    hours: (seconds?.used ?? 0) / 3600,
    hoursLimit: secondsLimit === null ? null : secondsLimit / 3600,
    meetings: meetings?.used ?? 0,
    meetingsLimit: limitOf(meetings),
  }
}

export function limitOf(meter?: Meter): number | null {
  return meter?.limit === undefined || meter.limit >= UNLIMITED ? null : meter.limit
}

/** Returns how much of a limit is used, in per cent. */
export function shareOf(used: number, limit: number | null): number {
  return limit ? Math.min(100, Math.round((used / limit) * 100)) : 0
}

/** Rounds to one decimal below ten hours, and to whole hours above. */
export function roundHours(hours: number): number {
  return hours < 10 ? Number(hours.toFixed(1)) : Math.round(hours)
}
