// Which loops may be brought up now.

import { dayOf } from '../../../shared/dates/days.ts'
import { outboxBudgetLeft } from '../../chat/outbox.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { syncTodos } from '../follow-todos.ts'
import { readLedger } from '../ledger.ts'
import { type FollowUpMode, followUpMode } from '../mode.ts'
import { parkForgotten } from './parking.ts'
import { type PickedLoops, pickDue } from './pick-due.ts'
import { planContext, planEvents } from './plan-context.ts'

const QUIET_AFTER_MENTION_MS = 3 * 60 * 60 * 1000

interface DueFollowUps extends PickedLoops {
  mode: FollowUpMode
}

/** Null when nothing is due, or nothing that should be said now. @awaited */
export async function dueFollowUps(): Promise<DueFollowUps | null> {
  if (followUpMode() === 'off') return null
  const events = await planEvents()
  syncTodos()
  if (followUpMode() === 'live') parkForgotten(events)

  const ledger = readLedger()
  const context = planContext(ledger, events)
  const { mode, now } = context
  const due = pickDue(ledger.loops, context)
  if (due.picks.length === 0) return due.held > 0 ? hold('lone-line-waits', due.held) : null

  const noteDay = mode === 'live' ? ledger.noteDay : ledger.shadowNoteDay
  const isNoteSent = noteDay === dayOf(now)
  // Either way, for the clock may have been set back.
  const isJustCovered = Math.abs(now - (ledger.lastMentionAt ?? 0)) < QUIET_AFTER_MENTION_MS
  // What is bound to a time of the clock can't wait for tomorrow's note.
  const picks = isNoteSent || isJustCovered ? due.picks.filter(({ plan }) => plan.solo) : due.picks
  if (picks.length === 0)
    return hold(isNoteSent ? 'note-already-sent' : 'covered-by-a-brief', due.picks.length)

  if (outboxBudgetLeft({ isTimed: due.solo }) <= 0) return hold('daily-cap', picks.length)
  return { mode, picks, solo: due.solo, held: due.held + due.picks.length - picks.length }
}

/** The day on which each reason was last logged: the question comes every few minutes. */
const loggedOn = new Map<string, string>()

function hold(reason: string, due: number): null {
  const today = dayOf(Date.now())
  if (loggedOn.get(reason) !== today) logDecision('follow-ups', { kind: 'held', reason, due })
  loggedOn.set(reason, today)
  return null
}
