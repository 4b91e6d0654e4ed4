// Which of several agents take part, and how, when some of them can't work now.

import { agentDisplayName } from '../../../shared/agent-profiles.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { ownTake, readyAgents, stuckLine } from './pick-agent.ts'
import type { TeamPlan } from './plan/plan-shape.ts'
import { stepLegText } from './plan/step-text.ts'
import type { Facts, Route } from './route.ts'
import { isWriteAsk } from './words/ask-words.ts'

type TeamRoute = Pick<Route, 'who' | 'note'>

function nobody(facts: Facts, reason: Texts): TeamRoute {
  return { who: { kind: 'assistant' }, note: facts.say(ownTake(reason)) }
}

const nobodyReady = (facts: Facts, stuck: string) => nobody(facts, { en: `${stuck}.`, zh: `${stuck}。` })

/** One agent writes and another reviews. `isPlanned` means that a model has worded both tasks. */
export function reviewRoute(plan: TeamPlan & { isPlanned: boolean }, facts: Facts): TeamRoute {
  const [write, review] = plan.steps
  const { agent: writer, task } = write!
  const { agent: reviewer } = review!
  const stuck = stuckLine([writer, reviewer], facts)
  if (stuck) return nobodyReady(facts, stuck)
  if (!facts.workspace && plan.isPlanned)
    return { who: { kind: 'relay', plan: { ...plan, mode: 'chain' } }, note: '' }
  if (!facts.workspace || facts.workspace.level === 'read') {
    const [writes, reviews] = [writer, reviewer].map(agentDisplayName)
    return nobody(facts, {
      en: `For ${writes} to write and ${reviews} to review, pick a workspace that can edit files (beside the attach button).`,
      zh: `要让 ${writes} 写、${reviews} 审，先在输入框旁边选一个「可改文件」的工作区。`,
    })
  }
  return { who: { kind: 'review', writer, reviewer, task }, note: '' }
}

/** Each agent builds on the results of others. Without one of them, another one does everything. */
export function relayRoute(plan: TeamPlan, facts: Facts, wholeTask: string): TeamRoute {
  const agents = plan.steps.map(({ agent }) => agent)
  const stuck = stuckLine(agents, facts)
  if (!stuck) return { who: { kind: 'relay', plan }, note: '' }
  const agent = agents.find((id) => readyAgents(facts.agents).includes(id))
  if (!agent) return nobodyReady(facts, stuck)
  const name = agentDisplayName(agent)
  return {
    who: { kind: 'agent', agent, text: wholeTask, task: wholeTask },
    note: facts.say({
      en: `${stuck} — ${name} does the whole thing this time.`,
      zh: `${stuck}，这次整件事交给 ${name}。`,
    }),
  }
}

/** The agents work side by side, on the same task or each on its own. */
export function sideBySideRoute(plan: TeamPlan, facts: Facts, wholeTask: string): TeamRoute {
  const { text, agents, workspace } = facts
  const stuck = stuckLine(
    plan.steps.map(({ agent }) => agent),
    facts,
  )
  const steps = plan.steps.filter(({ agent }) => readyAgents(agents).includes(agent))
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
  const members = steps.map((step) => ({
    agent: step.agent,
    task: step.task,
    text: stepLegText({ ...plan, steps }, step, text),
  }))
  const mayWrite = workspace !== null && workspace.level !== 'read'
  const wantsCopies = mayWrite && (isWriteAsk(text) || steps.some(({ task }) => isWriteAsk(task)))
  return {
    who: { kind: 'team', members, isSplit: plan.mode === 'split', wantsCopies },
    note:
      stuck && facts.say({ en: `${stuck} — going without it this time.`, zh: `${stuck}，这次先不等它。` }),
  }
}
