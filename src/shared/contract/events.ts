// The table of all events that the core pushes to pages, each with its payload.

import type { AccountEvents } from './account.ts'
import type { BannerEvents } from './banner.ts'
import type { BotAgentEvents } from './bot-agents.ts'
import type { BotAvatarEvents } from './bot-avatar.ts'
import type { BotChatEvents } from './bot-chat.ts'
import type { BotMemoryEvents } from './bot-memory.ts'
import type { BotScheduleEvents } from './bot-schedules.ts'
import type { ConsentEvents } from './consent.ts'
import type { DictationEvents } from './dictation.ts'
import type { GoogleEvents } from './google.ts'
import type { HistoryEvents } from './history.ts'
import type { LiveEvents } from './live.ts'
import type { MeetingEvents } from './meetings.ts'
import type { NotesEvents } from './notes.ts'
import type { PaletteEvents } from './palette.ts'
import type { PermissionEvents } from './permissions.ts'
import type { RecordingEvents } from './recording.ts'
import type { ScreenTextEvents } from './screen-text.ts'
import type { SettingsEvents } from './settings.ts'
import type { ShareEvents } from './share.ts'
import type { SnapEvents } from './snap.ts'
import type { StartupEvents } from './startup.ts'
import type { TeamEvents } from './team.ts'
import type { TodoEvents } from './todos.ts'
import type { UpdateEvents } from './update.ts'
import type { WikiEvents } from './wiki.ts'
import type { WinEvents } from './win.ts'

/**
 * Each key is an event's name and each value a tuple of what is pushed with it: `[]` for
 * "bot:schedulesChanged", which carries nothing, and one `DictationOverlayState` for
 * "dictation:stateChanged". An interface of events counts only once it is listed here; importing
 * it isn't enough. If two of them declare the same name with different payloads, this declaration
 * doesn't compile, so a name keeps one payload throughout.
 */
export interface PushedEvents
  extends AccountEvents,
    BannerEvents,
    BotAgentEvents,
    BotAvatarEvents,
    BotChatEvents,
    BotMemoryEvents,
    BotScheduleEvents,
    ConsentEvents,
    DictationEvents,
    GoogleEvents,
    HistoryEvents,
    LiveEvents,
    MeetingEvents,
    NotesEvents,
    PaletteEvents,
    PermissionEvents,
    RecordingEvents,
    ScreenTextEvents,
    SettingsEvents,
    ShareEvents,
    SnapEvents,
    StartupEvents,
    TeamEvents,
    TodoEvents,
    UpdateEvents,
    WikiEvents,
    WinEvents {}

/**
 * Derived from the table, so a name that is added to or removed from a listed interface changes
 * this union too. Indexing `PushedEvents` with such a name gives its payload.
 */
export type EventName = keyof PushedEvents
