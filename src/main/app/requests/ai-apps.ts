/*
 * Answers requests about agents: the list, connecting or disconnecting one by name, and opening
 * the app of one by its id. What a page sends is read as text first.
 */
import type { AiAppRequests } from '../../../shared/contract/ai-apps.ts'
import { text } from '../../../shared/untrusted.ts'
import { listAgents } from '../../ai-apps/app-state.ts'
import { connectAgent, disconnectAgent } from '../../ai-apps/connect-app.ts'
import { openAgentApp } from '../../ai-apps/open-app.ts'
import type { HandlersOf } from './handlers.ts'

export const aiAppHandlers: HandlersOf<AiAppRequests> = {
  'agents:list': listAgents,
  'agents:connect': (name) => connectAgent(text(name)),
  'agents:disconnect': (name) => disconnectAgent(text(name)),
  'assist:openAgent': (id) => openAgentApp(text(id)),
}
