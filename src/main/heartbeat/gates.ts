// When Ombrel may speak unasked: not at night, not to an empty room, not into a meeting, and not right after or before
// something else that it says.

import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import { minuteOfDay } from '../../shared/dates/days.ts'
import { conversation } from '../chat/conversation.ts'
import { outboxBudgetLeft } from '../chat/outbox.ts'
import { budgetFor, type OutboxSource, type OutsideGates } from '../chat/outbox-plan.ts'
import { isQuietHour } from '../chat/quiet-hours.ts'
import { isForced } from '../followups/mode.ts'
import { isNoteExpected } from '../followups/raising/due-follow-ups.ts'
import { isWithin } from '../foundation/is-within.ts'
import { isUserBusy } from '../foundation/running-work.ts'
import { isBrief } from '../tasks/schedules/briefs.ts'
import { computeNextRun } from '../tasks/schedules/next-run.ts'
import { MISSED_GRACE_MS, nextCheckAt } from '../tasks/schedules/run-state.ts'
import { readSchedules } from '../tasks/schedules/schedule-store.ts'
import { isTurnTaken } from '../turns/turn-slot.ts'
import { isUserThere } from './presence.ts'

const MINUTE_MS = 60_000
const COURTESY_MS = 10 * MINUTE_MS
const BRIEF_SOON_MS = 90 * MINUTE_MS
/** A meeting can put off a brief for as long as this. */
const USUAL_DELAY_MINUTES = 120

/** A developer wants to read the evening review as soon as it is finished. */
export const isReviewWantedNow = () => process.env.OMBREL_REVIEW_DELIVER_NOW === '1'

export async function gatesNow(): Promise<OutsideGates> {
  return {
    isBusy: isUserBusy(),
    isTurnRunning: isTurnTaken(),
    isQuietTime: isQuietTime(),
    isAway: !isUserThere(),
    isCrowded: await isCrowded(),
    isBriefSoon: isBriefSoon(),
    isNoteExpected: isNoteExpected(),
    isForced: isForced() || isReviewWantedNow(),
  }
}

/** Whether this source may still begin a message today. */
export function hasRoomToday(source: OutboxSource): boolean {
  return budgetFor(source, { budgetLeft: outboxBudgetLeft(), isNoteExpected: isNoteExpected() }) > 0
}

export const isQuietTime = () => isQuietHour(new Date().getHours())

/** Whether the assistant has just said something, or will in a moment since a task is due. */
export async function isCrowded(): Promise<boolean> {
  const now = Date.now()
  const { rows } = await conversation()
  const last = rows.findLast(({ role }) => role === 'assistant')
  if (last && isWithin(COURTESY_MS, last.ts)) return true
  // A task that is due for longer will be skipped.
  const isNear = (moment: number) => moment < now + COURTESY_MS && moment > now - MISSED_GRACE_MS
  return readSchedules().some((task) => isNear(nextCheckAt(task)))
}

/** Whether a brief is due soon, which can include what there is to say. */
export function isBriefSoon(): boolean {
  const now = Date.now()
  const isSoon = ({ enabled, nextRunAt }: Schedule) =>
    enabled && nextRunAt > now && nextRunAt < now + BRIEF_SOON_MS
  return readSchedules().some((task) => isSoon(task) && isBrief(task) && !cameLate(task))
}

/**
 * Somebody whose computer was shut when the last brief was due may soon shut it again. Nothing can wait for the next
 * one then.
 */
function cameLate({ spec, createdAt, lastRunAt, nextRunAt, deferredFromAt }: Schedule): boolean {
  if (deferredFromAt) return false
  const wasSkipped = computeNextRun(spec, lastRunAt ?? createdAt) < nextRunAt
  if (wasSkipped || !lastRunAt) return wasSkipped
  const delay = minuteOfDay(new Date(lastRunAt)) - minuteOfDay(new Date(nextRunAt))
  return Math.abs(delay) > USUAL_DELAY_MINUTES
}
