import type { Requests } from '../../../shared/contract/requests.ts'
import { handle } from '../request-guard.ts'
import { accountHandlers } from './account.ts'
import { agentHandlers } from './agents.ts'
import { aiAppHandlers } from './ai-apps.ts'
import { assistantHandlers } from './assistant.ts'
import { bannerHandlers } from './banner.ts'
import { calendarHandlers } from './calendar.ts'
import { captureHandlers } from './capture.ts'
import { chatHandlers } from './chat.ts'
import { connectionHandlers } from './connections.ts'
import { dictationHandlers } from './dictation.ts'
import { googleHandlers } from './google.ts'
import type { HandlersOf } from './handlers.ts'
import { knowledgeHandlers } from './knowledge.ts'
import { meetingHandlers } from './meetings.ts'
import { memoryHandlers } from './memory.ts'
import { permissionHandlers } from './permissions.ts'
import { recordingHandlers } from './recording.ts'
import { scheduleHandlers } from './schedules.ts'
import { settingsHandlers } from './settings.ts'
import { sharingHandlers } from './sharing.ts'
import { systemHandlers } from './system.ts'
import { teamHandlers } from './team.ts'
import { todoHandlers } from './todos.ts'
import { toolServerHandlers } from './tool-servers.ts'
import { vocabularyHandlers } from './vocabulary.ts'
import { workspaceHandlers } from './workspaces.ts'

const handlers: HandlersOf<Requests> = {
  ...systemHandlers,
  ...permissionHandlers,
  ...meetingHandlers,
  ...sharingHandlers,
  ...recordingHandlers,
  ...calendarHandlers,
  ...bannerHandlers,
  ...dictationHandlers,
  ...vocabularyHandlers,
  ...knowledgeHandlers,
  ...captureHandlers,
  ...assistantHandlers,
  ...chatHandlers,
  ...memoryHandlers,
  ...todoHandlers,
  ...scheduleHandlers,
  ...settingsHandlers,
  ...accountHandlers,
  ...teamHandlers,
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
