// Chooses an agent that can work now, and says why another one can't.

import {
  AGENT_PROFILES,
  type AgentId,
  agentDisplayName,
  agentStateLine,
} from '../../../shared/agent-profiles.ts'
import type { AgentHealth } from '../../../shared/contract/bot-agents.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import type { Facts, Route } from './route.ts'

export function readyAgents(agents: readonly AgentHealth[]): AgentId[] {
  return agents.filter(({ state }) => state === 'ready').map(({ id }) => id)
}

/** The agent that gets work for which the user has named none. */
export function defaultAgent({ agents, settings }: Pick<Facts, 'agents' | 'settings'>): AgentId | null {
  const ready = readyAgents(agents)
  return ready.find((id) => id === settings.defaultAgent) ?? ready[0] ?? null
}

/** Why an agent can't work, such as "Needs sign-in — run codex once in a terminal". */
export function stateLine(id: AgentId, agents: readonly AgentHealth[]): Texts {
  const condition = agents.find((agent) => agent.id === id) ?? { state: 'missing' as const }
  return agentStateLine(id, condition)
}

/** The opening of the assistant's own answer, after the reason why no agent gives it. */
export const ownTake = ({ en, zh }: Texts): Texts => ({
  en: `${en} Here's my own take meanwhile:`,
  zh: `${zh}这条我先直接答：`,
})

/** Says that another agent takes the work of one that can't. */
export const takesThisOne = (
  unable: AgentId,
  taker: AgentId,
  { agents, say }: Pick<Facts, 'agents' | 'say'>,
) => {
  const line = stateLine(unable, agents)
  const [name, other] = [unable, taker].map(agentDisplayName)
  return say({
    en: `${name}: ${line.en} — ${other} takes this one.`,
    zh: `${name} ${line.zh}，这次交给 ${other}。`,
  })
}

type Picked = { agent: AgentId; note: string } | Pick<Route, 'note' | 'chips' | 'mayDelegate' | 'unable'>

/**
 * Chooses who does a task that the user has for the agent `want`: that one if it can work, or else another, but never
 * `not`.
 */
export function pickMentioned(want: AgentId, task: string, facts: Facts, not?: AgentId): Picked {
  const { agents, settings, say } = facts
  const ready = readyAgents(agents)
  if (ready.includes(want)) return { agent: want, note: '' }
  const others = ready.filter((id) => id !== not)
  const isOutOfQuota = agents.some(({ id, state }) => id === want && state === 'quota')
  const switches = settings.quotaPolicy === 'switch'
  if (isOutOfQuota && switches && others[0]) {
    return { agent: others[0], note: takesThisOne(want, others[0], facts) }
  }
  const line = stateLine(want, agents)
  const name = agentDisplayName(want)
  const offersOthers = settings.agentTeam && !(isOutOfQuota && settings.quotaPolicy === 'wait')
  return {
    note: say(ownTake({ en: `${name}: ${line.en}.`, zh: `${name}：${line.zh}。` })),
    chips: offersOthers ? others.map((id) => `@${AGENT_PROFILES[id].mention} ${task}`) : [],
    mayDelegate: switches ? (others[0] ?? null) : null,
    unable: want,
  }
}
