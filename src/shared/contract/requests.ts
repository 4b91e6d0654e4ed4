// The table of all requests that a page can send to the core. The bridge, the handlers and the pages take their types from it.
// A new request needs one line in the file beside this one that the beginning of its channel names, one in the bridge, and a
// handler.

import type { AccountRequests } from './account.ts'
import type { AgentRequests } from './agents.ts'
import type { AiRequests } from './ai.ts'
import type { AssistRequests } from './assist.ts'
import type { BannerRequests } from './banner.ts'
import type { BotAgentRequests } from './bot-agents.ts'
import type { BotAvatarRequests } from './bot-avatar.ts'
import type { BotChatRequests } from './bot-chat.ts'
import type { BotMemoryRequests } from './bot-memory.ts'
import type { BotOpenRequests } from './bot-open.ts'
import type { BotScheduleRequests } from './bot-schedules.ts'
import type { CalendarRequests } from './calendar.ts'
import type { ClipboardRequests } from './clipboard.ts'
import type { ConsentRequests } from './consent.ts'
import type { DaemonRequests } from './daemon.ts'
import type { DataRequests } from './data.ts'
import type { DialogRequests } from './dialog.ts'
import type { DictationRequests } from './dictation.ts'
import type { GatewayRequests } from './gateway.ts'
import type { GoogleRequests } from './google.ts'
import type { HabitRequests } from './habits.ts'
import type { HeartbeatRequests } from './heartbeat.ts'
import type { HistoryRequests } from './history.ts'
import type { HomeRequests } from './home.ts'
import type { LiveRequests } from './live.ts'
import type { LiveActionRequests } from './live-actions.ts'
import type { McpRequests } from './mcp.ts'
import type { MeetingRequests } from './meetings.ts'
import type { NotesRequests } from './notes.ts'
import type { OnboardingRequests } from './onboarding.ts'
import type { PaletteRequests } from './palette.ts'
import type { PermissionRequests } from './permissions.ts'
import type { RecordingRequests } from './recording.ts'
import type { ScreenTextRequests } from './screen-text.ts'
import type { SettingsRequests } from './settings.ts'
import type { ShareRequests } from './share.ts'
import type { ShortcutRequests } from './shortcuts.ts'
import type { SnapRequests } from './snap.ts'
import type { SpeakerRequests } from './speakers.ts'
import type { StartupRequests } from './startup.ts'
import type { TeamRequests } from './team.ts'
import type { TodoRequests } from './todos.ts'
import type { ToolRequests } from './tools.ts'
import type { UpdateRequests } from './update.ts'
import type { VocabRequests } from './vocab.ts'
import type { WikiRequests } from './wiki.ts'
import type { WinRequests } from './win.ts'
import type { WorkspaceRequests } from './workspaces.ts'

/**
 * Joins the requests of all areas into one type, with the channel as key and the function's
 * parameters and result as the request's. An import alone adds nothing: the interface of a new
 * area must also stand in this list, or its channels are unknown to whatever takes its types from
 * here. Two areas can't declare the same channel with different types, because the compiler then
 * rejects this interface; if the types are identical, it says nothing. Events don't belong here,
 * as they have tables of their own.
 */
export interface Requests
  extends AccountRequests,
    AgentRequests,
    AiRequests,
    AssistRequests,
    BannerRequests,
    BotAgentRequests,
    BotAvatarRequests,
    BotChatRequests,
    BotMemoryRequests,
    BotOpenRequests,
    BotScheduleRequests,
    CalendarRequests,
    ClipboardRequests,
    ConsentRequests,
    DaemonRequests,
    DataRequests,
    DialogRequests,
    DictationRequests,
    GatewayRequests,
    GoogleRequests,
    HabitRequests,
    HeartbeatRequests,
    HistoryRequests,
    HomeRequests,
    LiveActionRequests,
    LiveRequests,
    McpRequests,
    MeetingRequests,
    NotesRequests,
    OnboardingRequests,
    PaletteRequests,
    PermissionRequests,
    RecordingRequests,
    ScreenTextRequests,
    SettingsRequests,
    ShareRequests,
    ShortcutRequests,
    SnapRequests,
    SpeakerRequests,
    StartupRequests,
    TeamRequests,
    TodoRequests,
    ToolRequests,
    UpdateRequests,
    VocabRequests,
    WikiRequests,
    WinRequests,
    WorkspaceRequests {}

/**
 * The union of all channel names, so a misspelled or removed channel is found when compiling.
 * 'palette:hide' is in it, but 'palette:show' is not, since that is an event. Used as an index, a
 * name leads to its types: for 'meetings:list', the parameters of `Requests[...]` are an optional
 * number and the result is `MeetingListItem[]`. No area may get an index signature for strings,
 * because the union would then widen and accept any name. It exists only for the compiler; at run
 * time there is no list to check a name against.
 */
export type Channel = keyof Requests
