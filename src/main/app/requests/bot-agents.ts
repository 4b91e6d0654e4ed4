import type { BotAgentRequests } from '../../../shared/contract/bot-agents.ts'
import { agentsWithHealth } from '../../agents/agent-health.ts'
import { refreshAllowRules } from '../../ai-apps/allow-rules.ts'
import type { HandlersOf } from './handlers.ts'

export const botAgentHandlers: HandlersOf<BotAgentRequests> = {
  'bot:agents': (refresh) => {
    // An agent that the user has just installed has no rules for Ombrel's tools yet.
    if (refresh === true) refreshAllowRules()
    return agentsWithHealth(refresh === true)
  },
}
