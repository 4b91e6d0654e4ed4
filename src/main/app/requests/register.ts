/*
 * Merges the handler tables of the request areas into one object and hands each entry to `handle`
 * under its channel name. A request then takes this path: `handle` calls the function registered
 * here with the asking page and the list of arguments, and that function passes them on to the
 * handler from the table. The tables decide what a request does; this module decides how a handler
 * is called. A table takes effect through the loop below once it is spread into the merged object.
 */
import type { Requests } from '../../../shared/contract/requests.ts'
import { handle } from '../request-guard.ts'
import { accountHandlers } from './account.ts'
import { agentHandlers } from './agents.ts'
import { aiHandlers } from './ai.ts'
import { assistHandlers } from './assist.ts'
import { bannerHandlers } from './banner.ts'
import { botAgentHandlers } from './bot-agents.ts'
import { botAvatarHandlers } from './bot-avatar.ts'
import { botChatHandlers } from './bot-chat.ts'
import { botMemoryHandlers } from './bot-memory.ts'
import { botOpenHandlers } from './bot-open.ts'
import { botScheduleHandlers } from './bot-schedules.ts'
import { calendarHandlers } from './calendar.ts'
import { clipboardHandlers } from './clipboard.ts'
import { consentHandlers } from './consent.ts'
import { daemonHandlers } from './daemon.ts'
import { dataHandlers } from './data.ts'
import { dialogHandlers } from './dialog.ts'
import { dictationHandlers } from './dictation.ts'
import { gatewayHandlers } from './gateway.ts'
import { googleHandlers } from './google.ts'
import { habitHandlers } from './habits.ts'
import type { HandlersOf } from './handlers.ts'
import { heartbeatHandlers } from './heartbeat.ts'
import { historyHandlers } from './history.ts'
import { homeHandlers } from './home.ts'
import { liveHandlers } from './live.ts'
import { liveActionHandlers } from './live-actions.ts'
import { mcpHandlers } from './mcp.ts'
import { meetingHandlers } from './meetings.ts'
import { notesHandlers } from './notes.ts'
import { onboardingHandlers } from './onboarding.ts'
import { paletteHandlers } from './palette.ts'
import { permissionHandlers } from './permissions.ts'
import { recordingHandlers } from './recording.ts'
import { screenTextHandlers } from './screen-text.ts'
import { settingsHandlers } from './settings.ts'
import { shareHandlers } from './share.ts'
import { shortcutHandlers } from './shortcuts.ts'
import { snapHandlers } from './snap.ts'
import { speakerHandlers } from './speakers.ts'
import { startupHandlers } from './startup.ts'
import { teamHandlers } from './team.ts'
import { todoHandlers } from './todos.ts'
import { toolHandlers } from './tools.ts'
import { updateHandlers } from './update.ts'
import { vocabHandlers } from './vocab.ts'
import { wikiHandlers } from './wiki.ts'
import { winHandlers } from './win.ts'
import { workspaceHandlers } from './workspaces.ts'

/**
 * Spreading copies the entries in order, so if two tables had the same channel, the later one
 * would silently win; channel names have to be unique across the tables. The annotation lets the
 * compiler check the merged result against the request contract. The copy is made when this module
 * loads, so an entry added to a table afterwards isn't registered.
 */
const handlers: HandlersOf<Requests> = {
  ...accountHandlers,
  ...agentHandlers,
  ...aiHandlers,
  ...assistHandlers,
  ...bannerHandlers,
  ...botAgentHandlers,
  ...botAvatarHandlers,
  ...botChatHandlers,
  ...botMemoryHandlers,
  ...botOpenHandlers,
  ...botScheduleHandlers,
  ...calendarHandlers,
  ...clipboardHandlers,
  ...consentHandlers,
  ...daemonHandlers,
  ...dataHandlers,
  ...dialogHandlers,
  ...dictationHandlers,
  ...gatewayHandlers,
  ...googleHandlers,
  ...habitHandlers,
  ...heartbeatHandlers,
  ...historyHandlers,
  ...homeHandlers,
  ...liveActionHandlers,
  ...liveHandlers,
  ...mcpHandlers,
  ...meetingHandlers,
  ...notesHandlers,
  ...onboardingHandlers,
  ...paletteHandlers,
  ...permissionHandlers,
  ...recordingHandlers,
  ...screenTextHandlers,
  ...settingsHandlers,
  ...shareHandlers,
  ...shortcutHandlers,
  ...snapHandlers,
  ...speakerHandlers,
  ...startupHandlers,
  ...teamHandlers,
  ...todoHandlers,
  ...toolHandlers,
  ...updateHandlers,
  ...vocabHandlers,
  ...wikiHandlers,
  ...winHandlers,
  ...workspaceHandlers,
}

/**
 * Registers the handlers of all requests. Must run before the first window opens, so that no page sends a request that
 * has no handler yet.
 */
export function registerRequests(): void {
  for (const [channel, handler] of Object.entries(handlers)) {
    // A plain function gets just the arguments: 'screenText:set' sent with ['a', true] becomes
    // handler('a', true). A handler that has to know who asks is an object with `forPage`, which
    // gets the page first. Plain functions are called without a `this`, so they must not rely on
    // one.
    handle(channel, (page, args) =>
      typeof handler === 'function' ? handler(...args) : handler.forPage(page, ...args),
    )
  }
}
