// Scheduled tasks: what the assistant, or a coding agent, is to do at set times.

import { randomUUID } from 'node:crypto'
import type { Runner, Schedule } from '../../../shared/contract/schedules.ts'
import { TASK_TITLE_CHARS } from '../../../shared/tasks/plain-reminder.ts'
import { excerpt } from '../../../shared/text.ts'
import { createHook } from '../../foundation/hook.ts'
import { computeNextRun } from './next-run.ts'
import { forgetRetries } from './schedule-retries.ts'
import { validateSpec } from './schedule-spec.ts'
import {
  asSchedule,
  parseRunner,
  readSchedules,
  schedulesAreWhole,
  storeSchedules,
} from './schedule-store.ts'

const INSTRUCTION_CHARS = 2000

/** The user, or the assistant for the user, wants a task to run once more, now. */
export const runWanted = createHook<[scheduleId: string]>()

/** A reminder was set for a moment, which tells what times of the day the user likes. */
export const reminderSet = createHook<[at: number]>()

/** What is switched on comes first, and among that what runs next. Throws when the tasks can't be read. */
export function listSchedules(): Schedule[] {
  if (!schedulesAreWhole()) throw new Error("The scheduled tasks can't be read.")
  return readSchedules().sort((a, b) => Number(b.enabled) - Number(a.enabled) || a.nextRunAt - b.nextRunAt)
}

interface Wanted {
  title: string
  instruction: string
  /** As a page or a model sent it. */
  spec: unknown
  origin: Schedule['origin']
  /** Whether others may have had a word in its title or its instruction. */
  quotesOthers: boolean
  runner?: unknown
  workspaceId?: unknown
  /** For a task that must not be made twice; a new one otherwise. */
  id?: string
}

export function createSchedule({ id = randomUUID(), origin, quotesOthers, ...wanted }: Wanted): Schedule {
  const title = titleOf(wanted.title)
  const instruction = instructionOf(wanted.instruction)
  const spec = validateSpec(wanted.spec)
  const schedule: Schedule = {
    id,
    title,
    instruction,
    origin,
    quotesOthers,
    // What was written from content that somebody else wrote may not choose who runs it and where.
    ...(origin === 'user' && workerOf(wanted)),
    spec,
    enabled: true,
    createdAt: Date.now(),
    nextRunAt: computeNextRun(spec),
  }
  storeSchedules([...readSchedules(), schedule])
  if (spec.kind === 'once') reminderSet.emit(spec.at)
  return schedule
}

export function titleOf(words: string): string {
  const title = excerpt(words.trim(), 0, TASK_TITLE_CHARS)
  if (!title) throw new Error('The task needs a title.')
  return title
}

export function instructionOf(words: string): string {
  const instruction = excerpt(words.trim(), 0, INSTRUCTION_CHARS)
  if (!instruction) throw new Error('The task needs an instruction.')
  return instruction
}

function workerOf({ runner, workspaceId }: Pick<Wanted, 'runner' | 'workspaceId'>): Partial<Schedule> {
  const known: Runner | undefined = parseRunner(runner)
  return {
    ...(known && { runner: known }),
    ...(typeof workspaceId === 'string' && workspaceId && { workspaceId }),
  }
}

/** Answers what was deleted, so that it can be restored. */
export function deleteSchedule(id: string): Schedule | null {
  const schedules = readSchedules()
  const deleted = schedules.find((schedule) => schedule.id === id)
  if (!deleted) return null
  storeSchedules(schedules.filter((schedule) => schedule !== deleted))
  return deleted
}

/** Puts a deleted task back in its place. What it would have done meanwhile is past: nothing runs because of it. */
export function restoreSchedule(deleted: unknown): void {
  const schedules = readSchedules()
  const [schedule] = asSchedule(deleted)
  if (!schedule || schedules.some(({ id }) => id === schedule.id)) return
  letPastRunsGo(schedule)
  storeSchedules([...schedules, schedule].sort((a, b) => a.createdAt - b.createdAt))
}

function letPastRunsGo(schedule: Schedule): void {
  const now = Date.now()
  if (schedule.retryAt && schedule.retryAt <= now) forgetRetries(schedule)
  if (schedule.nextRunAt > now) return
  delete schedule.deferredFromAt
  // A reminder whose time has passed stays in the list, switched off, and can be given another time.
  if (schedule.spec.kind === 'once') schedule.enabled = false
  else schedule.nextRunAt = computeNextRun(schedule.spec)
}

/**
 * The task that somebody means by its id, its title or some words of the title. Reminders that have rung stay in the list:
 * of two with the same title it is the one to come.
 */
export function findSchedule(idOrTitle: string): Schedule | null {
  const sought = idOrTitle.trim()
  if (!sought) return null
  const schedules = listSchedules()
  const words = sought.toLowerCase()
  return (
    schedules.find(({ id }) => id === sought) ??
    schedules.find(({ title }) => title.toLowerCase() === words) ??
    schedules.find(({ title }) => title.toLowerCase().includes(words)) ??
    null
  )
}

/** Has a task run once more, now; its times stay as they are. */
export function runScheduleNow(id: string): void {
  if (!readSchedules().some((schedule) => schedule.id === id)) throw new Error(NO_SUCH_TASK)
  runWanted.emit(id)
}

export const NO_SUCH_TASK = 'Scheduled task not found'
