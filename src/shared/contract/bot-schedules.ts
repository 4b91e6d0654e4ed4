// Scheduled tasks: reminders, which come once, and routines, which are repeated.

import { AGENT_ORDER, type AgentId } from '../agent-profiles.ts'

/** When a task runs, in local time. Days of the week are numbered from 0, which is Sunday. */
export type ScheduleSpec =
  | { kind: 'once'; at: number }
  /** Every day, or only on the listed days of the week. */
  | { kind: 'daily'; hh: number; mm: number; days?: number[] }
  | { kind: 'weekly'; dow: number; hh: number; mm: number }
  /** On one day of the month. The `day` -1 is the last. */
  | { kind: 'monthly'; hh: number; mm: number; day: number }
  /** On the `nth` Monday, Tuesday and so on of the month; -1 is the last. */
  | { kind: 'monthly'; hh: number; mm: number; nth: number; dow: number }
  /**
   * Every `n` days, counted from `firstDay`, a day such as "2026-11-13". `anchor` is when that was set. Its day counts in records
   * without `firstDay`, but is another one in other time zones.
   */
  | { kind: 'every'; n: number; hh: number; mm: number; anchor: number; firstDay?: string }

/** Who carries out a task; "ombrel" is the assistant itself. */
export type Runner = 'ombrel' | AgentId
export const RUNNERS: readonly Runner[] = ['ombrel', ...AGENT_ORDER]

export interface Schedule {
  id: string
  title: string
  instruction: string
  /** "model" if the assistant wrote the task from something it had read. Then only the user may choose who runs it, and where. */
  origin: 'user' | 'model'
  /** Whether the title or the instruction may quote other people. The assistant reads both again when the task is due. */
  quotesOthers?: boolean
  /** The title or the instruction may repeat what is in the user's mail. */
  quotesMail?: boolean
  /**
   * What the user typed when the assistant wrote the instruction for them, one message a line. When the task is due, only what these
   * words ask for is done without a go-ahead. Missing if the user has written or read the instruction itself.
   */
  asked?: string
  /**
   * Others could have told the assistant what to write into the instruction, if only in minutes. Coding agents then get only what the user
   * has typed.
   */
  mayBeMisled?: boolean
  runner?: Runner
  workspaceId?: string
  /** The name of the task's own folder, which it gets when it first needs one. */
  folder?: string
  spec: ScheduleSpec
  enabled: boolean
  createdAt: number
  nextRunAt: number
  lastRunAt?: number
  /** When the reminder was switched off because it was shown or missed. */
  endedAt?: number
  /** When the task was due before it was put off because the user was busy. */
  deferredFromAt?: number
  /** For a task that had no network: when to try again, how often it was tried, and when it was due. */
  retryAt?: number
  retryCount?: number
  retryFromAt?: number
  /** How many runs have begun without an end. All but the last were interrupted because Ombrel itself ended. */
  begun?: number
}

/** What a page sends to add a task. The core checks the times and texts. */
export interface NewSchedule {
  title?: string
  instruction?: string
  spec: ScheduleSpec
  runner?: Runner
  workspaceId?: string
}

/**
 * What is absent stays as it is. With `runner: null` the assistant decides who carries out the task, and with
 * `workspaceId: null` the task no longer works in a workspace.
 */
export interface ScheduleChange extends Omit<Partial<NewSchedule>, 'runner' | 'workspaceId'> {
  runner?: Runner | null
  workspaceId?: string | null
}

export interface BotScheduleRequests {
  'bot:schedules': () => Schedule[]
  'bot:scheduleToggle': (input: { id: string; enabled: boolean }) => Schedule
  /** Returns the deleted task, with which it can be restored. */
  'bot:scheduleDelete': (id: string) => Schedule | null
  'bot:scheduleRestore': (deleted: Schedule) => void
  'bot:scheduleCreate': (input: NewSchedule) => Schedule
  'bot:scheduleUpdate': (input: { id: string; patch: ScheduleChange }) => Schedule
  /** Shows the folder in which agents carry out a task. A task's own folder is made if necessary. */
  'bot:scheduleOpenFolder': (id: string) => void
  /** Runs a task now, in addition to its schedule. Returns before the task has finished. */
  'bot:scheduleRunNow': (id: string) => void
}

export interface BotScheduleEvents {
  'bot:schedulesChanged': []
}
