// How a loop stands when it is planned: how much it matters, and how often it was brought up in vain.

import { isEvergreenCommitment } from '../../tasks/evergreen.ts'
import type { FollowUpLoop, RaiseRow } from '../loop.ts'
import type { FollowUpMode } from '../mode.ts'
import type { PlanContext } from './plan-context.ts'

/** Full gets its whole schedule, once a single word (and its dates), passive only answers when asked. */
export type Grade = 'full' | 'once' | 'passive'

/** After so many days without an answer, one last question is left. */
export const LAST_CALL_AFTER = 2
/** After so many, nothing is. */
export const STOP_AFTER = 3

const FULL_SCORE = 2
const ONCE_SCORE = 1
/** Whoever dismisses what nobody asked for wants less of it. */
const SCORE_PER_DROP = 0.3
const MOST_DROPS = 3

/**
 * `recentDrops` tells how many loops of this kind, found without being asked for, the user has dismissed lately.
 * @awaited
 */
export function gradeOf(loop: FollowUpLoop, recentDrops = 0): Grade {
  if (loop.origin === 'explicit') return 'full'
  const score = loop.stakes * loop.confidence - SCORE_PER_DROP * Math.min(recentDrops, MOST_DROPS)
  if (score >= FULL_SCORE) return 'full'
  return score >= ONCE_SCORE ? 'once' : 'passive'
}

/** Once Ombrel speaks, what it would have said before counts for nothing. */
export function countedRaises({ raises }: FollowUpLoop, mode: FollowUpMode): RaiseRow[] {
  return mode === 'live' ? raises.filter(({ shadow }) => !shadow) : raises
}

/**
 * On how many days it was brought up since the user last spoke of it.
 * @awaited
 */
export function unanswered(loop: FollowUpLoop, mode: FollowUpMode): number {
  const since = countedRaises(loop, mode).filter(({ at }) => at > (loop.touchedAt ?? 0))
  return new Set(since.map(({ day }) => day)).size
}

/** What the rules of planning ask about a loop. */
export interface Standing {
  loop: FollowUpLoop
  now: number
  grade: Grade
  raises: RaiseRow[]
  unansweredDays: number
  /** It recurs for ever, such as caring for somebody: silence never ends it. */
  isEvergreen: boolean
}

export function standingOf(loop: FollowUpLoop, { now, mode, drops }: PlanContext): Standing {
  return {
    loop,
    now,
    grade: gradeOf(loop, drops?.[loop.kind]),
    raises: countedRaises(loop, mode),
    unansweredDays: unanswered(loop, mode),
    isEvergreen: isEvergreenCommitment(loop.what),
  }
}

/** When a loop comes up next, and why. */
export interface RaisePlan {
  /** Due once this moment has come. */
  at: number
  /** The occasion, which is taken once the loop was raised for it: "due:2026-11-12", "first", "quiet:1". */
  slot: string
  /** For the model that words the message. */
  why: string
  /** Bound to a time of the clock, so it doesn't wait for company or for another day. */
  solo: boolean
  /** It won't be raised again after this. */
  lastCall?: true
}
