import type { AgentRequests } from '../../../shared/contract/agents.ts'
import type { HandlersOf } from './handlers.ts'

export const agentHandlers: HandlersOf<AgentRequests> = {}
