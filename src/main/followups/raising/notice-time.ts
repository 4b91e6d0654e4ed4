// When the user is reminded of something that has a fixed time.

import { atLocal, minutesOf } from '../../../shared/dates/days.ts'
import type { FollowUpLoop } from '../loop.ts'
import type { PlanEvent } from './plan-context.ts'

/** How long before a meeting or a fixed time the user is reminded. */
const LEAD_MS = 45 * 60 * 1000
/** An earlier reminder would be forgotten again. */
const LONGEST_LEAD_MS = 2 * 60 * 60 * 1000
const BEFORE_MEETING_MS = 5 * 60 * 1000

/**
 * Somebody who is in a meeting at the usual time reads the reminder before it, and not minutes before it is too late.
 */
export function noticeBefore(moment: number, events: PlanEvent[]): number {
  const meetingAt = (at: number) => events.find(({ start, end = start }) => start <= at && at < end)
  const usual = moment - LEAD_MS
  let at = usual
  for (let meeting = meetingAt(at); meeting; meeting = meetingAt(at)) at = meeting.start - BEFORE_MEETING_MS
  return at >= moment - LONGEST_LEAD_MS ? at : usual
}

/** Returns the last moment at which a reminder still helps, or Infinity for a loop without a time of day. */
export function latestNotice(loop: FollowUpLoop, events: PlanEvent[]): number {
  const dueAt = momentDue(loop)
  return dueAt === null ? Infinity : noticeBefore(dueAt, events)
}

/** Null for a loop without a time of day. */
export function momentDue({ due, dueTime = '' }: FollowUpLoop): number | null {
  const minutes = minutesOf(dueTime)
  return due && minutes !== null ? atLocal(due, minutes) : null
}
