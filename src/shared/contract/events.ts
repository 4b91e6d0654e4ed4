// The table of all events that the core pushes to pages, each with its payload.

import type { AccountEvents } from './account.ts'
import type { BannerEvents } from './banner.ts'
import type { BotAgentEvents } from './bot-agents.ts'
import type { BotChatEvents } from './bot-chat.ts'
import type { BotMemoryEvents } from './bot-memory.ts'
import type { BotScheduleEvents } from './bot-schedules.ts'
import type { CaptureEvents } from './capture.ts'
import type { DictationEvents } from './dictation.ts'
import type { GoogleEvents } from './google.ts'
import type { MeetingEvents } from './meetings.ts'
import type { PermissionEvents } from './permissions.ts'
import type { RecordingEvents } from './recording.ts'
import type { SettingsEvents } from './settings.ts'
import type { ShareEvents } from './share.ts'
import type { SystemEvents } from './system.ts'
import type { TodoEvents } from './todos.ts'
import type { WikiEvents } from './wiki.ts'

export interface PushedEvents
  extends SystemEvents,
    PermissionEvents,
    MeetingEvents,
    ShareEvents,
    RecordingEvents,
    BannerEvents,
    DictationEvents,
    WikiEvents,
    CaptureEvents,
    BotChatEvents,
    BotAgentEvents,
    GoogleEvents,
    BotMemoryEvents,
    TodoEvents,
    BotScheduleEvents,
    SettingsEvents,
    AccountEvents {}

export type EventName = keyof PushedEvents
