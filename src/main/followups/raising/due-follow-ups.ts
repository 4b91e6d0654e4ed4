// Decides which open loops the user may be reminded of now.

import { dayOf, MORNING } from '../../../shared/dates/days.ts'
import { outboxBudgetLeft } from '../../chat/outbox.ts'
import { isQuietHour } from '../../chat/quiet-hours.ts'
import { isWithin } from '../../foundation/is-within.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { isFromMail } from '../from-mail.ts'
import { readLedger } from '../ledger.ts'
import { isMailSearchPending } from '../mail/search-mail.ts'
import { type FollowUpMode, followUpMode, isForced } from '../mode.ts'
import { syncLoopsWithTodos } from '../sync-with-todos.ts'
import { parkIgnoredLoops } from './parking.ts'
import { type PickedLoops, pickDue, SOFT_SLOT } from './pick-due.ts'
import { planContext, planEvents } from './plan-context.ts'
import { planRaise } from './raise-plan.ts'

/** The hour of the day at which the note is due. */
const NINE = MORNING / 60
const QUIET_AFTER_MENTION_MS = 3 * 60 * 60 * 1000

export interface DueFollowUps extends PickedLoops {
  mode: FollowUpMode
}

/**
 * Returns the loops for the next note, or null when nothing is due or the user should not be disturbed now.
 */
export async function dueFollowUps(): Promise<DueFollowUps | null> {
  if (followUpMode() === 'off') return null
  const events = await planEvents()
  syncLoopsWithTodos()
  // In shadow mode the user has seen no reminders, so no loop counts as ignored.
  if (followUpMode() === 'live') parkIgnoredLoops(events)

  const ledger = readLedger()
  const context = planContext(ledger, events)
  const { mode, now } = context
  // The user may have answered a mail since the last search.
  const isPending = isMailSearchPending(ledger)
  const loops = ledger.loops.filter((loop) => !isPending || !isFromMail(loop))
  const due = pickDue(loops, context)
  if (due.picks.length === 0) return due.held > 0 ? hold('lone-line-waits', due.held) : null

  const noteDay = mode === 'live' ? ledger.noteDay : ledger.shadowNoteDay
  const isNoteSent = noteDay === dayOf(now)
  const isJustCovered = isWithin(QUIET_AFTER_MENTION_MS, ledger.lastMentionAt)
  const isEarly = !isForced() && isStillEveningBefore(new Date(now))
  const reason = isNoteSent ? 'note-already-sent' : isJustCovered ? 'covered-by-a-brief' : isEarly && 'early'
  // A loop with a fixed time can't wait for the next note.
  const picks = reason ? due.picks.filter(({ plan }) => plan.solo) : due.picks
  if (reason && picks.length === 0) return hold(reason, due.picks.length)

  if (outboxBudgetLeft({ isTimed: due.solo }) <= 0) return hold('daily-cap', picks.length)
  return { mode, picks, solo: due.solo, held: due.held + due.picks.length - picks.length }
}

/**
 * Whether the user is still up after midnight and will sleep before nine. The note of the day then waits until they are
 * up again. Somebody who sleeps in the daytime is at work now.
 */
function isStillEveningBefore(now: Date): boolean {
  const hour = now.getHours()
  const hoursToNine = Array.from({ length: Math.max(0, NINE - hour) }, (_, at) => hour + at)
  return hoursToNine.some(isQuietHour) && !isQuietHour(NINE)
}

/** Whether the note about open loops is still to come today. Those that aren't tied to a day don't count. */
export function isNoteExpected(): boolean {
  const ledger = readLedger()
  const context = planContext(ledger)
  const today = dayOf(context.now)
  if (context.mode !== 'live' || ledger.noteDay === today) return false
  return ledger.loops.some((loop) => {
    const plan = planRaise(loop, context)
    return plan !== null && !SOFT_SLOT.test(plan.slot) && dayOf(plan.at) <= today
  })
}

/** The day on which each reason was last logged. Each is logged once a day, since this is checked every few minutes. */
const loggedOn = new Map<string, string>()

function hold(reason: string, due: number): null {
  const today = dayOf(Date.now())
  if (loggedOn.get(reason) !== today) logDecision('follow-ups', { kind: 'held', reason, due })
  loggedOn.set(reason, today)
  return null
}
