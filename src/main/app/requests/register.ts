import type { Requests } from '../../../shared/contract/requests.ts'
import { handle } from '../request-guard.ts'
import { agentHandlers } from './agents.ts'
import { aiAppHandlers } from './ai-apps.ts'
import { assistantHandlers } from './assistant.ts'
import { calendarHandlers } from './calendar.ts'
import { chatHandlers } from './chat.ts'
import { connectionHandlers } from './connections.ts'
import { dictationHandlers } from './dictation.ts'
import { googleHandlers } from './google.ts'
import type { HandlersOf } from './handlers.ts'
import { knowledgeHandlers } from './knowledge.ts'
import { meetingHandlers } from './meetings.ts'
import { memoryHandlers } from './memory.ts'
import { recordingHandlers } from './recording.ts'
import { scheduleHandlers } from './schedules.ts'
import { settingsHandlers } from './settings.ts'
import { sharingHandlers } from './sharing.ts'
import { systemHandlers } from './system.ts'
import { taskHandlers } from './tasks.ts'
import { toolServerHandlers } from './tool-servers.ts'
import { workspaceHandlers } from './workspaces.ts'

const handlers: HandlersOf<Requests> = {
  ...systemHandlers,
  ...meetingHandlers,
  ...sharingHandlers,
  ...recordingHandlers,
  ...calendarHandlers,
  ...dictationHandlers,
  ...knowledgeHandlers,
  ...assistantHandlers,
  ...chatHandlers,
  ...memoryHandlers,
  ...taskHandlers,
  ...scheduleHandlers,
  ...settingsHandlers,
  ...connectionHandlers,
  ...toolServerHandlers,
  ...aiAppHandlers,
  ...agentHandlers,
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
