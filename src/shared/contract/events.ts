// The table of all events that the core pushes to pages, each with its payload.

import type { AccountEvents } from './account.ts'
import type { AgentEvents } from './agents.ts'
import type { BannerEvents } from './banner.ts'
import type { CaptureEvents } from './capture.ts'
import type { ChatEvents } from './chat.ts'
import type { DictationEvents } from './dictation.ts'
import type { GoogleEvents } from './google.ts'
import type { KnowledgeEvents } from './knowledge.ts'
import type { MeetingEvents } from './meetings.ts'
import type { MemoryEvents } from './memory.ts'
import type { PermissionEvents } from './permissions.ts'
import type { RecordingEvents } from './recording.ts'
import type { ScheduleEvents } from './schedules.ts'
import type { SettingsEvents } from './settings.ts'
import type { SharingEvents } from './sharing.ts'
import type { SystemEvents } from './system.ts'
import type { TodoEvents } from './todos.ts'

export interface PushedEvents
  extends SystemEvents,
    PermissionEvents,
    MeetingEvents,
    SharingEvents,
    RecordingEvents,
    BannerEvents,
    DictationEvents,
    KnowledgeEvents,
    CaptureEvents,
    ChatEvents,
    AgentEvents,
    GoogleEvents,
    MemoryEvents,
    TodoEvents,
    ScheduleEvents,
    SettingsEvents,
    AccountEvents {}

export type EventName = keyof PushedEvents
