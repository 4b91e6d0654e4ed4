// The table of all requests that a page can send to the core. The bridge, the handlers and the pages take their types from it.
// A new request needs one line in the file of its family here, one in the bridge, and a handler.

import type { AccountRequests } from './account.ts'
import type { AgentRequests } from './agents.ts'
import type { AssistRequests } from './assist.ts'
import type { BannerRequests } from './banner.ts'
import type { BotAgentRequests } from './bot-agents.ts'
import type { BotChatRequests } from './bot-chat.ts'
import type { BotMemoryRequests } from './bot-memory.ts'
import type { BotScheduleRequests } from './bot-schedules.ts'
import type { CalendarRequests } from './calendar.ts'
import type { CaptureRequests } from './capture.ts'
import type { DictationRequests } from './dictation.ts'
import type { GoogleRequests } from './google.ts'
import type { McpRequests } from './mcp.ts'
import type { MeetingRequests } from './meetings.ts'
import type { PermissionRequests } from './permissions.ts'
import type { RecordingRequests } from './recording.ts'
import type { SettingsRequests } from './settings.ts'
import type { ShareRequests } from './share.ts'
import type { SystemRequests } from './system.ts'
import type { TeamRequests } from './team.ts'
import type { TodoRequests } from './todos.ts'
import type { ToolRequests } from './tools.ts'
import type { VocabRequests } from './vocab.ts'
import type { WikiRequests } from './wiki.ts'
import type { WorkspaceRequests } from './workspaces.ts'

export interface Requests
  extends SystemRequests,
    PermissionRequests,
    MeetingRequests,
    ShareRequests,
    RecordingRequests,
    CalendarRequests,
    BannerRequests,
    DictationRequests,
    VocabRequests,
    WikiRequests,
    CaptureRequests,
    AssistRequests,
    BotChatRequests,
    BotMemoryRequests,
    TodoRequests,
    BotScheduleRequests,
    SettingsRequests,
    AccountRequests,
    TeamRequests,
    ToolRequests,
    McpRequests,
    AgentRequests,
    BotAgentRequests,
    WorkspaceRequests,
    GoogleRequests {}

export type Channel = keyof Requests
