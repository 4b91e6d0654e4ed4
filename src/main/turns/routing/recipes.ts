// Plans the work of several agents by fixed rules, for when no model could do it.

import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { TeamPlan } from '../agent-runs/plan-shape.ts'
import { asksIn } from './asked-agents.ts'
import { pipelineAsk, secondOpinionAsk } from './review-asks.ts'
import { chainFromSplit, splitAsk, stepsOf } from './split-ask.ts'

const MOST_AGENTS = 3

/** The agents that a message asks to do the same; empty if it doesn't ask several. */
function teamAsk(text: string): AgentId[] {
  const asked = [...new Set(asksIn(text).map(({ id }) => id))]
  return asked.length > 1 ? asked.slice(0, MOST_AGENTS) : []
}

/** The plan that a message makes plain by its form; null if it doesn't ask several agents, or one about another. */
export function planByRules(text: string, run: { hasRecentRun: boolean }): TeamPlan | null {
  const plan = (mode: TeamPlan['mode'], steps: TeamPlan['steps']) => ({ mode, steps, notWorking: [] })
  const review = pipelineAsk(text)
  if (review) {
    const [writer, reviewer] = stepsOf([
      { agent: review.writer, task: review.task },
      { agent: review.reviewer, task: text },
    ])
    return plan('review', [writer!, { ...reviewer!, after: ['a'] }])
  }
  const judge = secondOpinionAsk(text, run)
  if (judge) return plan('second_opinion', stepsOf([{ agent: judge, task: text }]))
  const parts = splitAsk(text)
  if (parts) {
    const chain = chainFromSplit(parts)
    return chain ? plan('chain', chain) : plan('split', stepsOf(parts))
  }
  const team = teamAsk(text)
  return team.length > 0 ? plan('together', stepsOf(team.map((agent) => ({ agent, task: text })))) : null
}
