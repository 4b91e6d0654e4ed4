// Plans the work of agents by fixed rules, for when no model could do it.

import { parseMentions, taskIn } from '../words/agent-mentions.ts'
import { asksTeam } from '../words/ask-words.ts'
import { askedAgents, bareAsk } from '../words/asked-agents.ts'
import { MOST_AGENTS, type TeamPlan } from './plan-shape.ts'
import { type RecentRun, reviewAsk, secondOpinionAsk } from './review-asks.ts'
import { chainFromSplit, splitAsk, stepsOf } from './split-ask.ts'

/** The plan that a message makes plain by its form; null if it asks nobody. */
export function planByRules(text: string, run: RecentRun): TeamPlan | null {
  const plan = (mode: TeamPlan['mode'], steps: TeamPlan['steps']) => ({ mode, steps, notWorking: [] })
  const review = reviewAsk(text)
  if (review) {
    const [writer, reviewer] = stepsOf([
      { agent: review.writer, task: review.task },
      { agent: review.reviewer, task: text },
    ])
    return plan('review', [writer!, { ...reviewer!, after: ['a'] }])
  }
  const task = taskIn(text)
  const judge = secondOpinionAsk(text, run)
  if (judge) return plan('second_opinion', stepsOf([{ agent: judge, task }]))
  const parts = splitAsk(text)
  if (parts) {
    const chain = chainFromSplit(parts)
    return chain ? plan('chain', chain) : plan('split', stepsOf(parts))
  }
  const { agents: tags } = parseMentions(text)
  const asked = askedAgents(text)
  const isTeam = tags.filter((id) => asked.includes(id)).length > 1 || asksTeam(text)
  if (asked.length > 1 && isTeam) {
    return plan('together', stepsOf(asked.slice(0, MOST_AGENTS).map((agent) => ({ agent, task }))))
  }
  const agent = tags.find((id) => asked.includes(id)) ?? tags[0] ?? bareAsk(text)
  if (!agent) return null
  // "@codex translate what @claude said above".
  const notWorking = tags.filter((id) => id !== agent).map((id) => ({ agent: id, as: 'object' as const }))
  return { ...plan('single', stepsOf([{ agent, task }])), notWorking }
}
