// The coding agents that work for Ombrel.

import type { AgentCondition, AgentId } from '../agent-profiles.ts'

export interface AgentHealth extends AgentCondition {
  id: AgentId
  name: string
  found: boolean
  /** Where the executable is, if it was found. */
  path?: string
  version?: string
}

export interface BotAgentRequests {
  'bot:agents': (refresh?: boolean) => AgentHealth[]
}

export interface BotAgentEvents {
  /** Pushed when an agent can take work again, or no longer can. */
  'bot:agentsChanged': [agents: AgentHealth[]]
}
