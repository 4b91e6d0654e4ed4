import type { Requests } from '../../../shared/contract/requests.ts'
import { handle } from '../request-guard.ts'
import { accountHandlers } from './account.ts'
import { agentHandlers } from './agents.ts'
import { assistHandlers } from './assist.ts'
import { bannerHandlers } from './banner.ts'
import { botAgentHandlers } from './bot-agents.ts'
import { botChatHandlers } from './bot-chat.ts'
import { botMemoryHandlers } from './bot-memory.ts'
import { botScheduleHandlers } from './bot-schedules.ts'
import { calendarHandlers } from './calendar.ts'
import { captureHandlers } from './capture.ts'
import { dictationHandlers } from './dictation.ts'
import { googleHandlers } from './google.ts'
import type { HandlersOf } from './handlers.ts'
import { mcpHandlers } from './mcp.ts'
import { meetingHandlers } from './meetings.ts'
import { permissionHandlers } from './permissions.ts'
import { recordingHandlers } from './recording.ts'
import { settingsHandlers } from './settings.ts'
import { shareHandlers } from './share.ts'
import { systemHandlers } from './system.ts'
import { teamHandlers } from './team.ts'
import { todoHandlers } from './todos.ts'
import { toolHandlers } from './tools.ts'
import { vocabHandlers } from './vocab.ts'
import { wikiHandlers } from './wiki.ts'
import { workspaceHandlers } from './workspaces.ts'

const handlers: HandlersOf<Requests> = {
  ...systemHandlers,
  ...permissionHandlers,
  ...meetingHandlers,
  ...shareHandlers,
  ...recordingHandlers,
  ...calendarHandlers,
  ...bannerHandlers,
  ...dictationHandlers,
  ...vocabHandlers,
  ...wikiHandlers,
  ...captureHandlers,
  ...assistHandlers,
  ...botChatHandlers,
  ...botMemoryHandlers,
  ...todoHandlers,
  ...botScheduleHandlers,
  ...settingsHandlers,
  ...accountHandlers,
  ...teamHandlers,
  ...toolHandlers,
  ...mcpHandlers,
  ...agentHandlers,
  ...botAgentHandlers,
  ...workspaceHandlers,
  ...googleHandlers,
}

/**
 * Registers the handlers of all requests. Must run before the first window opens, so that no page sends a request that
 * has no handler yet.
 */
export function registerRequests(): void {
  for (const [channel, handler] of Object.entries(handlers)) {
    handle(channel, (page, args) =>
      typeof handler === 'function' ? handler(...args) : handler.forPage(page, ...args),
    )
  }
}
