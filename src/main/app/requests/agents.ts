/*
 * Answers the requests of a page to list, connect, disconnect and leave out apps. Names and ids
 * pass through `text` or `texts` before they reach the functions that act on them.
 */
import type { AgentRequests } from '../../../shared/contract/agents.ts'
import { text, texts } from '../../../shared/untrusted.ts'
import { listApps } from '../../ai-apps/app-state.ts'
import { connectApp, disconnectApp, neverConnectUnasked } from '../../ai-apps/connect-app.ts'
import type { HandlersOf } from './handlers.ts'

export const agentHandlers: HandlersOf<AgentRequests> = {
  'agents:list': listApps,
  'agents:connect': (name) => connectApp(text(name)),
  'agents:disconnect': (name) => disconnectApp(text(name)),
  'agents:leaveOut': (ids) => texts(ids).forEach(neverConnectUnasked),
}
