// Chooses which of the loops that are due go into one message.

import { atLocal, dayOf, MORNING } from '../../../shared/dates/days.ts'
import { byCharacters } from '../../../shared/text.ts'
import type { FollowUpLoop } from '../loop.ts'
import type { RaisePlan } from './assess-loop.ts'
import type { PlanContext } from './plan-context.ts'
import { planRaise } from './raise-plan.ts'

/** How urgent a reminder is, by the beginning of its slot. All others have `LEAST_URGENCY`. */
const SLOT_URGENCY: [start: string, urgency: number][] = [
  ['event:', 5],
  ['due:', 5],
  ['later:', 4],
  ['heard:', 4],
  ['promised:', 4],
  ['overdue:', 4],
  ['ahead:', 3],
  ['first', 2],
]
const LEAST_URGENCY = 1

/** Slots of reminders that aren't tied to a certain day. */
export const SOFT_SLOT = /^(?:first|quiet:|last-call)/
/** How long a single reminder that isn't tied to a day waits for others, so that the user gets one message for all. */
const LONE_WAIT_MS = 2 * 24 * 60 * 60 * 1000

const MOST_PICKED = 5

export interface DueLoop {
  loop: FollowUpLoop
  plan: RaisePlan
}

export interface PickedLoops {
  /** The most urgent first. */
  picks: DueLoop[]
  /** Whether one of them has a fixed time, as in `RaisePlan`. */
  solo: boolean
  /** How many loops are due but left out. */
  held: number
}

/**
 * Whether a reminder belongs into a message of this moment. What is planned for nine does on the whole day, even for somebody who
 * reads it earlier. A fixed time stays as it is.
 */
export function isDue(plan: RaisePlan | null, now: number): plan is RaisePlan {
  return plan !== null && plan.at <= (plan.solo ? now : Math.max(now, atLocal(dayOf(now), MORNING)))
}

export function pickDue(loops: FollowUpLoop[], context: PlanContext): PickedLoops {
  const due = loops
    .map((loop) => ({ loop, plan: planRaise(loop, context) }))
    .filter((row): row is DueLoop => isDue(row.plan, context.now))
    .sort(byRelevance)

  const [first, second] = due
  const isAlone = first && !second && SOFT_SLOT.test(first.plan.slot)
  if (isAlone && context.now - first.plan.at < LONE_WAIT_MS) {
    return { picks: [], solo: false, held: 1 }
  }
  const picks = due.slice(0, MOST_PICKED)
  return { picks, solo: picks.some(({ plan }) => plan.solo), held: due.length - picks.length }
}

function byRelevance(one: DueLoop, other: DueLoop): number {
  const undated = '9999'
  return (
    relevance(other) - relevance(one) ||
    byCharacters(one.loop.due ?? undated, other.loop.due ?? undated) ||
    one.loop.createdAt - other.loop.createdAt
  )
}

function relevance({ loop, plan }: DueLoop): number {
  const [, urgency] = SLOT_URGENCY.find(([start]) => plan.slot.startsWith(start)) ?? ['', LEAST_URGENCY]
  const isExplicit = loop.origin === 'explicit'
  return (plan.solo ? 100 : 0) + loop.stakes * 2 + urgency * 1.5 + (isExplicit ? 1 : 0) + loop.confidence
}
