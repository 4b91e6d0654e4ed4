// Plans when and why the user is next reminded of an open loop. The plan is stored nowhere: it is worked out again each
// time, from the loop, its earlier reminders and the calendar.

import type { FollowUpLoop } from '../loop.ts'
import { type AssessedLoop, assessLoop, type RaisePlan, wasRaised } from './assess-loop.ts'
import { datedRaise } from './dated-raise.ts'
import { meetingRaise } from './meeting-raise.ts'
import { latestNotice } from './notice-time.ts'
import type { PlanContext } from './plan-context.ts'
import { firstRaise, quietRaise } from './quiet-raise.ts'

/** No reminder comes sooner than this after a loop was found, since the user still remembers it then. */
const SETTLE_MS = 30 * 60 * 1000

/** Returns the next reminder of a loop, which may lie in the past and is then due. Null when none is planned. */
export function planRaise(loop: FollowUpLoop, context: PlanContext): RaisePlan | null {
  if (loop.status !== 'open' || context.mode === 'off') return null
  const next = nextRaise(assessLoop(loop, context))
  return next && { ...next, at: Math.max(next.at, loop.createdAt + SETTLE_MS) }
}

function nextRaise(assessed: AssessedLoop): RaisePlan | null {
  // The user was promised a reminder at this time, so it comes even if the loop is not important.
  const snoozed = snoozedRaise(assessed)
  if (snoozed || assessed.grade === 'passive') return snoozed
  const question = questionAboutHearsay(assessed)
  if (question) return question

  const dated = datedRaise(assessed)
  const meeting = meetingRaise(assessed)
  if (meeting && !isTooLate(meeting, dated, assessed)) return meeting
  return dated ?? firstRaise(assessed) ?? quietRaise(assessed)
}

function snoozedRaise({ loop, raises, events }: AssessedLoop): RaisePlan | null {
  const { snoozedUntil, touchedAt = 0, dueTime } = loop
  const slot = `later:${snoozedUntil}`
  if (!snoozedUntil || wasRaised(raises, slot, snoozedUntil)) return null
  const latest = latestNotice(loop, events)
  // "Tomorrow" at nine is too late for what is due at half past eight, or still today.
  if (latest > touchedAt && latest < snoozedUntil)
    return { at: latest, slot, why: `due today at ${dueTime}`, solo: true }
  return { at: snoozedUntil, slot, why: 'the user asked to be reminded again now', solo: false }
}

function questionAboutHearsay({ loop: { hearsay }, raises }: AssessedLoop): RaisePlan | null {
  if (!hearsay || raises.some(({ at }) => at >= hearsay.at)) return null
  const why = `${hearsay.what} — only others have said so: ask the user whether it is right`
  return { at: hearsay.at, slot: `heard:${hearsay.at}`, why, solo: false }
}

/**
 * Whether a meeting is too late for a reminder: something due at half past nine can't wait for a meeting in the
 * afternoon.
 */
function isTooLate(meeting: RaisePlan, dated: RaisePlan | null, { loop, events }: AssessedLoop): boolean {
  return dated?.slot === `due:${loop.due}` && latestNotice(loop, events) < meeting.at
}
