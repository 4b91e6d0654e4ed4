// The file of the scheduled tasks. Who may change what of a task is decided by those who call this.

import { RUNNERS, type Runner, type Schedule } from '../../../shared/contract/schedules.ts'
import { list, record } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { createHook } from '../../foundation/hook.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { pushToAll } from '../../windows/push.ts'
import { isSpec } from './schedule-spec.ts'

/** The tasks on the disk are no longer what they were: one may now be due earlier or later. */
export const schedulesChanged = createHook()

const file = stateFile<{ schedules: Schedule[] }>(
  () => dataPath('bot', 'schedules.json'),
  ({ schedules }) => ({ schedules: list(schedules).flatMap(asSchedule) }),
)

const TIMES = [
  'lastRunAt',
  'endedAt',
  'deferredFromAt',
  'retryAt',
  'retryCount',
  'retryFromAt',
  'begun',
] as const
const NAMES = ['workspaceId', 'folder'] as const

/** The task that a stored or sent value is, or none. */
export function asSchedule(value: unknown): Schedule[] {
  const { id, title, instruction, spec, enabled, createdAt, nextRunAt, origin, quotesOthers } = record(value)
  const isSchedule =
    typeof id === 'string' &&
    typeof title === 'string' &&
    typeof instruction === 'string' &&
    typeof enabled === 'boolean' &&
    typeof createdAt === 'number' &&
    typeof nextRunAt === 'number' &&
    isSpec(spec)
  if (!isSchedule) return []

  const schedule: Schedule = {
    ...(value as Schedule),
    origin: origin === 'model' ? 'model' : 'user',
    // Earlier versions didn't note it.
    quotesOthers: quotesOthers !== false,
  }
  for (const time of TIMES) if (typeof schedule[time] !== 'number') delete schedule[time]
  for (const name of NAMES) if (typeof schedule[name] !== 'string') delete schedule[name]
  if (!parseRunner(schedule.runner)) delete schedule.runner
  return [schedule]
}

export function parseRunner(value: unknown): Runner | undefined {
  return RUNNERS.find((runner) => runner === value)
}

/** Whether the tasks that are read now are really all. */
export const schedulesAreWhole = file.isWhole

/** All tasks as they were made, one after the other. */
export function readSchedules(): Schedule[] {
  return file.read().schedules
}

/** Replaces the tasks. Throws a sentence for the user when they can't be stored. */
export function storeSchedules(schedules: Schedule[]): void {
  file.write({ schedules })
  pushToAll('bot:schedulesChanged')
  schedulesChanged.emit()
}

/**
 * Stores what `edit` changes in one task, and answers the task; null when it is gone. The clock keeps with it what it
 * decided. It throws when nothing could be stored, and what the clock was about to run would then come again.
 */
export function changeSchedule(id: string, edit: (schedule: Schedule) => void): Schedule | null {
  const schedules = readSchedules()
  const schedule = schedules.find((other) => other.id === id)
  if (!schedule) return null
  edit(schedule)
  storeSchedules(schedules)
  return schedule
}
