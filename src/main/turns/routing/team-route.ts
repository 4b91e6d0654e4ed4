// Which of several agents take part, and how, when some of them can't work now.

import { agentDisplayName } from '../../../shared/agent-profiles.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { ownTake, readyAgents, stateLine } from './pick-agent.ts'
import type { PlanStep, TeamPlan } from './plan/plan-shape.ts'
import type { Facts, Route } from './route.ts'

type TeamRoute = Pick<Route, 'who' | 'note'>

function nobody(facts: Facts, reason: Texts): TeamRoute {
  return { who: { kind: 'assistant' }, note: facts.say(ownTake(reason)) }
}

const nobodyReady = (facts: Facts, stuck: string) => nobody(facts, { en: `${stuck}.`, zh: `${stuck}。` })

function readySteps(steps: readonly PlanStep[], { agents }: Facts): PlanStep[] {
  const ready = readyAgents(agents)
  return steps.filter(({ agent }) => ready.includes(agent))
}

/** The agents that can't work, each with the reason; empty if all can. */
function stuckLine(steps: readonly PlanStep[], { agents, say }: Facts): string {
  const ready = readyAgents(agents)
  return [...new Set(steps.map(({ agent }) => agent))]
    .filter((id) => !ready.includes(id))
    .map((id) => `${agentDisplayName(id)}：${say(stateLine(id, agents))}`)
    .join(say({ en: '; ', zh: '；' }))
}

/** One agent writes and another reviews. `isPlanned` means that a model has worded both tasks. */
export function reviewRoute(plan: TeamPlan & { isPlanned: boolean }, facts: Facts): TeamRoute {
  const { steps, isPlanned } = plan
  const stuck = stuckLine(steps, facts)
  if (stuck) return nobodyReady(facts, stuck)
  if (!facts.workspace && isPlanned) return { who: { kind: 'team', mode: 'chain', steps }, note: '' }
  if (!facts.workspace || facts.workspace.level === 'read') {
    const [writes, reviews] = steps.map(({ agent }) => agentDisplayName(agent))
    return nobody(facts, {
      en: `For ${writes} to write and ${reviews} to review, pick a workspace that can edit files (beside the attach button).`,
      zh: `要让 ${writes} 写、${reviews} 审，先在输入框旁边选一个「可改文件」的工作区。`,
    })
  }
  return { who: { kind: 'team', mode: 'review', steps }, note: '' }
}

/** Each agent builds on the results of others. Without one of them, another one does everything. */
export function chainRoute(steps: readonly PlanStep[], facts: Facts, wholeTask: string): TeamRoute {
  const stuck = stuckLine(steps, facts)
  if (!stuck) return { who: { kind: 'team', mode: 'chain', steps }, note: '' }
  const [first] = readySteps(steps, facts)
  if (!first) return nobodyReady(facts, stuck)
  const name = agentDisplayName(first.agent)
  return {
    who: { kind: 'agent', agent: first.agent, text: wholeTask, task: wholeTask },
    note: facts.say({
      en: `${stuck} — ${name} does the whole thing this time.`,
      zh: `${stuck}，这次整件事交给 ${name}。`,
    }),
  }
}

/** The agents work at the same time. Those that can't are left out. */
export function togetherOrSplitRoute(
  mode: 'together' | 'split',
  planned: readonly PlanStep[],
  facts: Facts,
  wholeTask: string,
): TeamRoute {
  const stuck = stuckLine(planned, facts)
  const steps = readySteps(planned, facts)
  const [only] = steps
  if (!only) return nobodyReady(facts, stuck)
  if (steps.length === 1) {
    const name = agentDisplayName(only.agent)
    return {
      who: { kind: 'agent', agent: only.agent, text: wholeTask, task: wholeTask },
      note: facts.say({
        en: `${stuck} — only ${name} takes this one.`,
        zh: `${stuck}，这次只交给 ${name}。`,
      }),
    }
  }
  return {
    who: { kind: 'team', mode, steps },
    note:
      stuck && facts.say({ en: `${stuck} — going without it this time.`, zh: `${stuck}，这次先不等它。` }),
  }
}
