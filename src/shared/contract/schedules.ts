// Scheduled tasks: reminders, which ring once, and routines, which come again.

/** When a task runs, in local time. Days of the week go from 0, Sunday, to 6. */
export type ScheduleSpec =
  | { kind: 'once'; at: number }
  /** Every day, or only on the listed days of the week. */
  | { kind: 'daily'; hh: number; mm: number; days?: number[] }
  | { kind: 'weekly'; dow: number; hh: number; mm: number }
  /** -1 is the last day of the month. */
  | { kind: 'monthly'; hh: number; mm: number; day: number }
  /** The nth such day of the month; -1 is the last one. */
  | { kind: 'monthly'; hh: number; mm: number; nth: number; dow: number }
  /** Every `n` days, counted from the day of `anchor`. */
  | { kind: 'every'; n: number; hh: number; mm: number; anchor: number }

export const RUNNERS = ['ombrel', 'claude', 'gemini', 'codex', 'cursor'] as const
/** Who carries a task out; "ombrel" is the assistant itself. */
export type Runner = (typeof RUNNERS)[number]

export interface Schedule {
  id: string
  title: string
  instruction: string
  /** "model": the assistant wrote it from what it read, so nobody but the user may choose who runs it and where. */
  origin: 'user' | 'model'
  /** Whether others may have had a word in its title or its instruction, which the assistant sees again when it is due. */
  quotesOthers?: boolean
  runner?: Runner
  workspaceId?: string
  /** Its own folder, named on first need. */
  folder?: string
  spec: ScheduleSpec
  enabled: boolean
  createdAt: number
  nextRunAt: number
  lastRunAt?: number
  /** When a reminder was switched off by having rung, or by having been missed. */
  endedAt?: number
  /** When it was due before a busy user put it off. */
  deferredFromAt?: number
  /** The next try of a run that found no network, how many there were, and when the task was due. */
  retryAt?: number
  retryCount?: number
  retryFromAt?: number
  /** How many tries have begun and not come to an end. Those before the last one ended with Ombrel itself. */
  begun?: number
}

/** What a page sends to make a task; times and texts are checked by the core. */
export interface NewSchedule {
  title?: string
  instruction?: string
  spec: ScheduleSpec
  runner?: Runner
}

/** What is absent stays as it is; with `runner: null` the assistant decides who carries the task out. */
export interface ScheduleChange extends Omit<Partial<NewSchedule>, 'runner'> {
  runner?: Runner | null
}

export interface ScheduleRequests {
  'bot:schedules': () => Schedule[]
  'bot:scheduleToggle': (input: { id: string; enabled: boolean }) => Schedule
  /** Answers the deleted task, which can be brought back as it was. */
  'bot:scheduleDelete': (id: string) => Schedule | null
  'bot:scheduleRestore': (deleted: Schedule) => void
  'bot:scheduleCreate': (input: NewSchedule) => Schedule
  'bot:scheduleUpdate': (input: { id: string; patch: ScheduleChange }) => Schedule
  'bot:scheduleOpenFolder': (id: string) => void
  /** Runs a task once more, now; answers before it has finished. */
  'bot:scheduleRunNow': (id: string) => void
}

export interface ScheduleEvents {
  'bot:schedulesChanged': []
}
