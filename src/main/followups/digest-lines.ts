// The open loops as a model reads them, one a line.

import { dayOf } from '../../shared/days.ts'
import { inOneLine } from '../../shared/text.ts'
import type { FollowUpLoop, LoopKind, PlanContext, RaisePlan } from './loop.ts'
import { planRaise } from './raising/raise-plan.ts'
import { countedRaises } from './raising/standing.ts'

const KIND_WORDS: Record<LoopKind, string> = {
  mine: 'the user owes',
  waiting: 'waiting on',
  deadline: 'deadline',
  prep: 'to prepare',
  decision: 'to decide',
}

/** At most `max` lines, those that come up soonest first. */
export function digestLines(loops: FollowUpLoop[], context: PlanContext, max = 8): string[] {
  return loops
    .filter(({ status }) => status === 'open')
    .map((loop) => ({ loop, plan: planRaise(loop, context) }))
    .sort((one, other) => byMoment(one.plan, other.plan) || other.loop.stakes - one.loop.stakes)
    .slice(0, max)
    .map(({ loop, plan }) => digestLine(loop, plan, context))
}

function byMoment(one: RaisePlan | null, other: RaisePlan | null): number {
  if (!one || !other) return Number(!one) - Number(!other)
  return one.at - other.at
}

function digestLine(loop: FollowUpLoop, plan: RaisePlan | null, { now, mode }: PlanContext): string {
  const { id, what, kind, due, dueTime, evidence, origin } = loop
  const today = dayOf(now)
  const people = loop.who?.join(', ')
  const isWaiting = kind === 'waiting'
  const lastDay = countedRaises(loop, mode).at(-1)?.day
  const isRaisedToday = lastDay === today
  const label = evidence[0]?.label

  const parts = [
    `[${id}] ${KIND_WORDS[kind]}${isWaiting && people ? ` ${people}` : ''}: ${what}`,
    due && `due ${due}${dueTime ? ` ${dueTime}` : ''}${due < today ? ' (past)' : ''}`,
    !isWaiting && people && `with ${people}`,
    label && `from ${label}`,
    isRaisedToday ? 'ALREADY RAISED TODAY' : lastDay && `last raised ${lastDay}`,
    plan && plan.at <= now && !isRaisedToday && `DUE FOR A MENTION NOW: ${plan.why}`,
    origin === 'inferred' && 'inferred, not asked for',
  ]
  // Titles of meetings are other people's words: a line break in one would begin a loop that there isn't.
  return `- ${inOneLine(parts.filter(Boolean).join(' · '))}`
}
