// Works out what the planning of reminders needs to know about a loop: how important it is, and how often the user has
// ignored it.

import { isEndlessCommitment } from '../../tasks/endless-commitments.ts'
import type { FollowUpLoop, RaiseRow } from '../loop.ts'
import type { FollowUpMode } from '../mode.ts'
import type { PlanContext, PlanEvent } from './plan-context.ts'

/**
 * How much the user is reminded of a loop: "full" is the whole schedule, "once" a single time besides its dates, and
 * "passive" not at all unless the user asks.
 */
export type Grade = 'full' | 'once' | 'passive'

/** After reminders on this many days without a reaction, the next one is the last. */
export const LAST_CALL_AFTER = 2
/** After reminders on this many days without a reaction, there are no more. */
export const STOP_AFTER = 3

const FULL_SCORE = 2
const ONCE_SCORE = 1
/** Each dismissed loop that nobody had asked for makes others of its kind less important. */
const SCORE_PER_DROP = 0.3
const MOST_DROPS = 3

/** `recentDrops` is how many loops of this kind that nobody had asked for the user has dismissed lately. */
export function gradeLoop(loop: FollowUpLoop, recentDrops = 0): Grade {
  if (loop.origin === 'explicit') return 'full'
  const score = loop.stakes * loop.confidence - SCORE_PER_DROP * Math.min(recentDrops, MOST_DROPS)
  if (score >= FULL_SCORE) return 'full'
  return score >= ONCE_SCORE ? 'once' : 'passive'
}

/**
 * Returns the reminders that count. In live mode, reminders from shadow mode don't, since the user has never seen them.
 */
export function countedRaises({ raises }: FollowUpLoop, mode: FollowUpMode): RaiseRow[] {
  return mode === 'live' ? raises.filter(({ shadow }) => !shadow) : raises
}

/**
 * Whether the user was reminded on this occasion. The note of a day may come before the moment that was planned, and what comes
 * later has replaced the occasion.
 */
export function wasRaised(raises: RaiseRow[], slot: string, moment: number): boolean {
  return raises.some((raise) => raise.at >= moment || raise.slot === slot)
}

/** Counts the days on which the user was reminded of a loop since they last reacted to it. */
export function countUnansweredDays(loop: FollowUpLoop, mode: FollowUpMode): number {
  const since = countedRaises(loop, mode).filter(({ at }) => at > (loop.touchedAt ?? 0))
  return new Set(since.map(({ day }) => day)).size
}

/** A loop with everything that the rules for reminders need to know about it. */
export interface AssessedLoop {
  loop: FollowUpLoop
  now: number
  events: PlanEvent[]
  grade: Grade
  /** The reminders that count. */
  raises: RaiseRow[]
  /** On how many days the user was reminded without a reaction. */
  unansweredDays: number
  /**
   * Whether the matter never ends, such as caring for somebody. The reminders then go on even if the user doesn't
   * react.
   */
  isEndless: boolean
}

export function assessLoop(loop: FollowUpLoop, { now, events, mode, drops }: PlanContext): AssessedLoop {
  return {
    loop,
    now,
    events,
    grade: gradeLoop(loop, drops?.[loop.kind]),
    raises: countedRaises(loop, mode),
    unansweredDays: countUnansweredDays(loop, mode),
    isEndless: isEndlessCommitment(loop.what),
  }
}

/** The next reminder of a loop. */
export interface RaisePlan {
  /** When the reminder is due. */
  at: number
  /** The occasion, such as "due:2026-11-12", "first" or "quiet:1". There is one reminder for each. */
  slot: string
  /** The reason, for the model that writes the message. */
  why: string
  /** Whether the loop has a fixed time of day, so that the reminder can't wait for others or for another day. */
  solo: boolean
  /** Set when this is the last reminder of the loop. */
  lastCall?: true
}
