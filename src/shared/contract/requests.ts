// The table of all requests that a page can send to the core. The bridge, the handlers and the pages take their types from it.
// A new request needs one line in the file of its family here, one in the bridge, and a handler.

import type { AccountRequests } from './account.ts'
import type { AgentRequests } from './agents.ts'
import type { AiAppRequests } from './ai-apps.ts'
import type { AssistantRequests } from './assistant.ts'
import type { BannerRequests } from './banner.ts'
import type { CalendarRequests } from './calendar.ts'
import type { CaptureRequests } from './capture.ts'
import type { ChatRequests } from './chat.ts'
import type { ConnectionRequests } from './connections.ts'
import type { DictationRequests } from './dictation.ts'
import type { GoogleRequests } from './google.ts'
import type { KnowledgeRequests } from './knowledge.ts'
import type { MeetingRequests } from './meetings.ts'
import type { MemoryRequests } from './memory.ts'
import type { PermissionRequests } from './permissions.ts'
import type { RecordingRequests } from './recording.ts'
import type { ScheduleRequests } from './schedules.ts'
import type { SettingsRequests } from './settings.ts'
import type { SharingRequests } from './sharing.ts'
import type { SystemRequests } from './system.ts'
import type { TeamRequests } from './team.ts'
import type { TodoRequests } from './todos.ts'
import type { ToolServerRequests } from './tool-servers.ts'
import type { VocabularyRequests } from './vocabulary.ts'
import type { WorkspaceRequests } from './workspaces.ts'

export interface Requests
  extends SystemRequests,
    PermissionRequests,
    MeetingRequests,
    SharingRequests,
    RecordingRequests,
    CalendarRequests,
    BannerRequests,
    DictationRequests,
    VocabularyRequests,
    KnowledgeRequests,
    CaptureRequests,
    AssistantRequests,
    ChatRequests,
    MemoryRequests,
    TodoRequests,
    ScheduleRequests,
    SettingsRequests,
    AccountRequests,
    TeamRequests,
    ConnectionRequests,
    ToolServerRequests,
    AiAppRequests,
    AgentRequests,
    WorkspaceRequests,
    GoogleRequests {}

export type Channel = keyof Requests
