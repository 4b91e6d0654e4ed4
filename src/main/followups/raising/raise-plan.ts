// Whether an open loop comes up again, when and why. Asked anew each time: nothing is remembered but what was said.

import type { FollowUpLoop } from '../loop.ts'
import { datedRaise, latestNotice } from './dated-raise.ts'
import { meetingRaise } from './meeting-raise.ts'
import type { PlanContext, PlanEvent } from './plan-context.ts'
import { firstRaise, quietRaise } from './quiet-raise.ts'
import { type RaisePlan, type Standing, standingOf } from './standing.ts'

/** Nobody needs to hear what was said minutes ago. */
const SETTLE_MS = 30 * 60 * 1000

/** The loop's next raise, which is due when its moment has come; null when it won't come up by itself. */
export function planRaise(loop: FollowUpLoop, context: PlanContext): RaisePlan | null {
  if (loop.status !== 'open' || context.mode === 'off') return null
  const next = nextRaise(standingOf(loop, context), context.events)
  return next && { ...next, at: Math.max(next.at, loop.createdAt + SETTLE_MS) }
}

function nextRaise(standing: Standing, events: PlanEvent[]): RaisePlan | null {
  // The user was told that it will come back, so it does, however little it matters.
  const snoozed = snoozedRaise(standing)
  if (snoozed || standing.grade === 'passive') return snoozed

  const dated = datedRaise(standing)
  const meeting = meetingRaise(standing, events)
  if (meeting && !isTooLate(meeting, dated, standing.loop)) return meeting
  return dated ?? firstRaise(standing) ?? quietRaise(standing)
}

function snoozedRaise({ loop: { snoozedUntil }, raises }: Standing): RaisePlan | null {
  if (!snoozedUntil || raises.some(({ at }) => at >= snoozedUntil)) return null
  const why = 'the user asked to be reminded again now'
  return { at: snoozedUntil, slot: `later:${snoozedUntil}`, why, solo: false }
}

/** What is due at half past nine can't wait for the meeting in the afternoon. */
function isTooLate(meeting: RaisePlan, dated: RaisePlan | null, loop: FollowUpLoop): boolean {
  return dated?.slot === `due:${loop.due}` && latestNotice(loop) < meeting.at
}
