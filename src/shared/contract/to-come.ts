// What the core can't answer or push yet. The list is explicit so that nothing is forgotten and nothing answers as if
// it worked: a request that stands here has no handler, and pages leave out what would need it. A piece that lands
// takes its names away; in the end the lists are empty.

import type { AnsweredChannel, Channel } from './requests.ts'

export const requestsToCome = [
  // meetings
  'home:captureStats',
  // assistant, memory and workspaces
  'bot:mood',
  'assist:openAgent',
  'workspaces:list',
  'workspaces:create',
  'workspaces:update',
  'workspaces:remove',
  'workspaces:setCurrent',
  'workspaces:undoRun',
  'workspaces:runDiff',
  'workspaces:adoptRun',
  'bot:agents',
  'workspaces:pickFolder',
  'workspaces:reveal',
  // to-dos, schedules and approvals
  'bot:scheduleOpenFolder',
  // tools, connections and Google Workspace
  'mcp:list',
  'mcp:remove',
  'mcp:setEnabled',
  'mcp:test',
  'mcp:signIn',
  'mcp:signOut',
  'mcp:cancelSignIn',
  'agents:list',
  'agents:connect',
  'agents:disconnect',
  'google:status',
  'google:health',
  'google:verify',
  'google:disconnect',
  'google:setupSnapshot',
  'google:setupEmail',
  'google:setupServices',
  'mcp:add',
  'mcp:update',
  'google:pickClientSecret',
] as const

export const eventsToCome = ['bot:delta', 'bot:agentsChanged'] as const

/** Whether the core answers this request; a page shows what needs it only then. */
export function hasLanded<C extends Channel | (typeof requestsToCome)[number]>(
  channel: C,
): channel is C & AnsweredChannel {
  return !(requestsToCome as readonly string[]).includes(channel)
}
