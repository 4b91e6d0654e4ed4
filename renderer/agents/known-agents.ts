// The user's coding agents and whether they can take work now. The last known list is stored, so that no screen has to wait for
// the core to ask their programs.

import { create } from 'zustand'
import { AGENT_ORDER, type AgentId } from '../../src/shared/agent-profiles.ts'
import type { AgentHealth } from '../../src/shared/contract/bot-agents.ts'
import { followState } from '../app/late-answers.ts'
import { recall, remember } from '../app/remembered.ts'
import { ombrel } from '../ombrel.ts'

const STORED = 'ombrel.agents'

/** The agents in the order in which people see them; null until they were found for the first time. */
export const useAgents = create<{ agents: AgentHealth[] | null }>(() => ({ agents: recall(STORED) }))

const placeOf = ({ id }: AgentHealth) => AGENT_ORDER.indexOf(id)

function show(agents: AgentHealth[]): void {
  const sorted = agents.toSorted((one, other) => placeOf(one) - placeOf(other))
  remember(STORED, sorted)
  useAgents.setState({ agents: sorted })
}

let isFollowing = false

/** Call this whenever a screen shows agents. */
export function followAgents(): void {
  if (isFollowing) return
  isFollowing = true
  followState(() => ombrel.bot.agents(), ombrel.bot.onAgentsChanged, show)
}

/** Lets the core search for the agents and ask their programs again. If that fails, the list stays as it is. */
export async function checkAgentsAgain(): Promise<void> {
  await ombrel.bot.agents(true).then(show, () => {})
}

/** Returns the ids as one text, which stays the same value as long as the agents do. */
const readyIds = ({ agents }: { agents: AgentHealth[] | null }) =>
  (agents ?? [])
    .filter(({ state }) => state === 'ready')
    .map(({ id }) => id)
    .join(' ')

export function useReadyAgents(): AgentId[] {
  return useAgents(readyIds).split(' ').filter(Boolean) as AgentId[]
}
