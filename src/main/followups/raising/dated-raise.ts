// Plans the reminders of a loop with a date: on the working day before, on the day itself and on the day after.

import { dayWords } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, isWeekend, MORNING, shiftDay } from '../../../shared/dates/days.ts'
import type { FollowUpLoop } from '../loop.ts'
import { type AssessedLoop, LAST_CALL_AFTER, type RaisePlan, wasRaised } from './assess-loop.ts'
import { latestNotice, momentDue } from './notice-time.ts'
import type { PlanEvent } from './plan-context.ts'

type DatedLoop = FollowUpLoop & { due: string }

export function datedRaise(assessed: AssessedLoop): RaisePlan | null {
  const { loop, now, raises, events } = assessed
  if (!isDated(loop)) return null
  const slots = datedSlots(loop, events).filter(({ at }) => at >= loop.createdAt)
  const isOpen = ({ at, slot }: RaisePlan) => !wasRaised(raises, slot, at)
  const current = slots.findLast(({ at }) => at <= now)
  if (current && isOpen(current) && isStillTrue(current, loop.due, dayOf(now))) {
    if (current.slot.startsWith('due:')) return asLate(current, loop, assessed)
    return isLastCall(current, assessed) ? { ...current, lastCall: true } : current
  }

  const next = slots.find((plan) => plan.at > now && isOpen(plan))
  if (next) return next
  // The date had already passed when the loop was found, so the user is reminded on the day after it was found.
  const isNew = slots.length === 0 && raises.length === 0 && !loop.touchedAt
  return isNew ? overdue(loop, dayOf(loop.createdAt)) : null
}

/**
 * Somebody who was busy all morning, or had too much for one note, still has to know of a time before it comes.
 * Afterwards, they read that it has passed.
 */
function asLate(plan: RaisePlan, loop: DatedLoop, { now, events }: AssessedLoop): RaisePlan {
  const latest = latestNotice(loop, events)
  if (now < latest) return plan
  const isPast = now >= momentDue(loop)!
  return { ...plan, at: latest, solo: !isPast, ...(isPast && { why: `was due today at ${loop.dueTime}` }) }
}

function isLastCall({ slot }: RaisePlan, { unansweredDays, isEndless }: AssessedLoop): boolean {
  return /^(?:overdue|promised):/.test(slot) && unansweredDays >= LAST_CALL_AFTER && !isEndless
}

/**
 * Whether the wording of a reminder is still right: after midnight, "due today" is wrong. The next one follows that
 * morning.
 */
function isStillTrue({ slot }: RaisePlan, due: string, today: string): boolean {
  if (slot.startsWith('ahead:')) return today < due
  return !slot.startsWith('due:') || today <= due
}

function isDated(loop: FollowUpLoop): loop is DatedLoop {
  return Boolean(loop.due)
}

/** Returns all reminders of a loop, the earliest first. */
function datedSlots(loop: DatedLoop, events: PlanEvent[]): RaisePlan[] {
  if (loop.kind === 'waiting') return [promised(loop)]
  return [...ahead(loop), onTheDay(loop, events), overdue(loop, loop.due)]
}

function promised({ due, who }: DatedLoop): RaisePlan {
  return {
    at: atLocal(shiftDay(due, 1), MORNING),
    slot: `promised:${due}`,
    why: `${who?.join(', ') || 'they'} said by ${dayWords(due)}; that day has passed and nothing since is on record`,
    solo: false,
  }
}

/**
 * Plans a reminder before the day itself, but only for what needs time, is very important, or is due at the weekend, when many
 * people shut their computer.
 */
function ahead({ due, dueTime, kind, stakes, createdAt }: DatedLoop): RaisePlan[] {
  const day = workdayBefore(due)
  const isOnWeekend = isWeekend(new Date(atLocal(due)))
  const isAnnounced = kind === 'deadline' || kind === 'prep' || stakes === 3 || isOnWeekend
  if (!isAnnounced || day <= dayOf(createdAt)) return []
  const time = dueTime ? ` at ${dueTime}` : ''
  const why = `due ${dayWords(due)}${time} — ${isOnWeekend ? 'before the' : 'the'} next working day`
  return [{ at: atLocal(day, MORNING), slot: `ahead:${due}`, why, solo: false }]
}

function onTheDay(loop: DatedLoop, events: PlanEvent[]): RaisePlan {
  const { due, dueTime } = loop
  const morning = atLocal(due, MORNING)
  const latest = latestNotice(loop, events)
  const hasTime = latest < Infinity
  // What was promised after nine for the same afternoon has missed the note of the day.
  const isTimed = hasTime && (latest < morning || loop.createdAt > morning)
  return {
    at: isTimed ? latest : morning,
    slot: `due:${due}`,
    why: hasTime ? `due today at ${dueTime}` : `due today (${dayWords(due)})`,
    solo: isTimed,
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

/** Returns the last weekday before a day. Holidays are not taken into account. */
function workdayBefore(day: string): string {
  const before = shiftDay(day, -1)
  return isWeekend(new Date(atLocal(before))) ? workdayBefore(before) : before
}
