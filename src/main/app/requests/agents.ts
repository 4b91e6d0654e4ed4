import type { AgentRequests } from '../../../shared/contract/agents.ts'
import { agentsWithHealth } from '../../agents/agent-health.ts'
import type { HandlersOf } from './handlers.ts'

export const agentHandlers: HandlersOf<AgentRequests> = {
  'bot:agents': (refresh) => agentsWithHealth(refresh === true),
}
