// When a loop with a date comes up: the working day before, the day itself, the day after.

import { dayWords } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, minutesOf, shiftDay } from '../../../shared/dates/days.ts'
import type { FollowUpLoop } from '../loop.ts'
import { LAST_CALL_AFTER, type RaisePlan, type Standing } from './standing.ts'

/** Nine o'clock, in minutes. */
export const MORNING = 9 * 60
/** How long before a meeting or a time the user hears of it. */
export const LEAD_MS = 45 * 60 * 1000

type DatedLoop = FollowUpLoop & { due: string }

export function datedRaise(standing: Standing): RaisePlan | null {
  const { loop, now, raises } = standing
  if (!isDated(loop)) return null
  const slots = datedSlots(loop).filter(({ at }) => at >= loop.createdAt)
  const current = slots.findLast(({ at }) => at <= now)
  const isUnsaid = current && !raises.some(({ at }) => at >= current.at)
  if (isUnsaid && isStillTrue(current, loop.due, dayOf(now))) {
    return isLastCall(current, standing) ? { ...current, lastCall: true } : current
  }

  const next = slots.find(({ at }) => at > now)
  if (next) return next
  // The date had passed when the loop was found.
  const isNew = slots.length === 0 && raises.length === 0 && !loop.touchedAt
  return isNew ? overdue(loop, dayOf(loop.createdAt)) : null
}

function isLastCall({ slot }: RaisePlan, { unansweredDays, isEvergreen }: Standing): boolean {
  return /^(?:overdue|promised):/.test(slot) && unansweredDays >= LAST_CALL_AFTER && !isEvergreen
}

/** "Due today" is wrong in the night after. The next word comes that morning. */
function isStillTrue({ slot }: RaisePlan, due: string, today: string): boolean {
  if (slot.startsWith('ahead:')) return today < due
  return !slot.startsWith('due:') || today <= due
}

function isDated(loop: FollowUpLoop): loop is DatedLoop {
  return Boolean(loop.due)
}

/** In the order of time. */
function datedSlots(loop: DatedLoop): RaisePlan[] {
  if (loop.kind === 'waiting') return [promised(loop)]
  return [...ahead(loop), onTheDay(loop), overdue(loop, loop.due)]
}

function promised({ due, who }: DatedLoop): RaisePlan {
  return {
    at: atLocal(shiftDay(due, 1), MORNING),
    slot: `promised:${due}`,
    why: `${who?.join(', ') || 'they'} said by ${dayWords(due)}; that day has passed and nothing since is on record`,
    solo: false,
  }
}

/** Only what needs time or matters much is announced. */
function ahead({ due, dueTime, kind, stakes, createdAt }: DatedLoop): RaisePlan[] {
  const day = workdayBefore(due)
  const isAnnounced = kind === 'deadline' || kind === 'prep' || stakes === 3
  if (!isAnnounced || day <= dayOf(createdAt)) return []
  const time = dueTime ? ` at ${dueTime}` : ''
  const why = `due ${dayWords(due)}${time} — the next working day`
  return [{ at: atLocal(day, MORNING), slot: `ahead:${due}`, why, solo: false }]
}

function onTheDay(loop: DatedLoop): RaisePlan {
  const { due, dueTime } = loop
  const morning = atLocal(due, MORNING)
  const latest = latestNotice(loop)
  return {
    at: Math.min(morning, latest),
    slot: `due:${due}`,
    why: latest < Infinity ? `due today at ${dueTime}` : `due today (${dayWords(due)})`,
    solo: latest < morning,
  }
}

function overdue({ due }: DatedLoop, after: string): RaisePlan {
  return {
    at: atLocal(shiftDay(after, 1), MORNING),
    slot: `overdue:${due}`,
    why: `was due ${dayWords(due)} and is not marked done`,
    solo: false,
  }
}

/** The last moment at which a word still helps; never without a time of the clock. */
export function latestNotice({ due, dueTime = '' }: FollowUpLoop): number {
  const minutes = minutesOf(dueTime)
  return due && minutes !== null ? atLocal(due, minutes) - LEAD_MS : Infinity
}

/** Holidays are known to nobody here. */
function workdayBefore(day: string): string {
  const before = shiftDay(day, -1)
  const weekday = new Date(atLocal(before)).getDay()
  return weekday === 0 || weekday === 6 ? workdayBefore(before) : before
}
