// Collects what the planning of reminders depends on besides the loop itself: the time, the calendar and the mode.

import { eventEnd, eventLocalDate } from '../../../shared/dates/event-times.ts'
import { getOwnEvents } from '../../calendar/upcoming.ts'
import type { FollowUpLedger } from '../ledger.ts'
import type { LoopKind } from '../loop.ts'
import { type FollowUpMode, followUpMode } from '../mode.ts'

const DROPS_COUNT_MS = 30 * 24 * 60 * 60 * 1000
const CALENDAR_MAX_AGE_MS = 30 * 60 * 1000

export interface PlanContext {
  now: number
  /** The meetings of today and the next days in the calendar, without events that last all day. */
  events: PlanEvent[]
  mode: FollowUpMode
  /** How many loops of each kind the user has dismissed lately. Only loops that nobody had asked for are counted. */
  drops?: Partial<Record<LoopKind, number>>
}

export interface PlanEvent {
  /** Identifies one occurrence: a repeating event has another key each time. */
  key: string
  title: string
  start: number
  end?: number
  /** Each as "Name" or "Name <address>". */
  attendees: string[]
}

export function planContext({ drops }: FollowUpLedger, events: PlanEvent[] = []): PlanContext {
  const now = Date.now()
  return { now, events, mode: followUpMode(), drops: recentDrops(drops, now) }
}

/** Counts the dismissals of the last thirty days by kind, without those of loops that somebody had asked for. */
function recentDrops(drops: FollowUpLedger['drops'], now: number): PlanContext['drops'] {
  const counts: Partial<Record<LoopKind, number>> = {}
  for (const { at, kind, origin } of drops) {
    if (origin === 'inferred' && now - at < DROPS_COUNT_MS) counts[kind] = (counts[kind] ?? 0) + 1
  }
  return counts
}

/** Returns the meetings of today and the next days. Empty when the calendar can't be read. */
export async function planEvents(): Promise<PlanEvent[]> {
  const events = await getOwnEvents({ maxAgeMs: CALENDAR_MAX_AGE_MS })
  return events.flatMap((event) => {
    const { id, title, startISO, allDay, attendees = [] } = event
    const start = eventLocalDate(startISO)
    if (allDay || !start) return []
    // The start is part of the key, since all occurrences of a repeating event can have the same id.
    return {
      key: `${id ?? title}@${startISO}`,
      title,
      start: start.getTime(),
      end: eventEnd(event),
      attendees,
    }
  })
}
