// Changes of a task that exists, and who may make them. Words that the assistant wrote after it had read texts of others
// make the task the assistant's own, and never change who carries it out and in which folder.

import type { Schedule, ScheduleSpec } from '../../../shared/contract/schedules.ts'
import { reminderOf, taskName, wordsToSay } from '../../../shared/tasks/plain-reminder.ts'
import { text } from '../../../shared/untrusted.ts'
import { computeNextRun } from './next-run.ts'
import { writeTaskProgress } from './progress-notes.ts'
import { forgetRetries } from './schedule-retries.ts'
import { ALREADY_PAST, validateSpec } from './schedule-spec.ts'
import { changeSchedule, parseRunner } from './schedule-store.ts'
import { instructionOf, NO_SUCH_TASK, titleOf } from './schedules.ts'

/** Switches a task on, from its next time on, or off. */
export function setScheduleEnabled(id: string, enabled: boolean): Schedule {
  return change(id, (schedule) => {
    if (!enabled) forgetRetries(schedule)
    else if (!schedule.enabled) wake(schedule)
    schedule.enabled = enabled
    delete schedule.endedAt
  })
}

function wake(schedule: Schedule): void {
  if (schedule.spec.kind === 'once') {
    if (schedule.nextRunAt <= Date.now()) throw new Error(ALREADY_PAST)
    return
  }
  schedule.nextRunAt = computeNextRun(schedule.spec)
  delete schedule.deferredFromAt
}

function change(id: string, edit: (schedule: Schedule) => void): Schedule {
  const schedule = changeSchedule(id, edit)
  if (!schedule) throw new Error(NO_SUCH_TASK)
  return schedule
}

/** What is absent stays as it is; no runner and no workspace is said by null. */
interface Patch {
  title?: unknown
  instruction?: unknown
  spec?: unknown
  runner?: unknown
  workspaceId?: unknown
}

interface Trust {
  /** The user stands behind this change of a task that the assistant wrote. */
  confirm: boolean
  /** No text of others was read before this change, and nobody but the user wants it. */
  clean: boolean
  /** Others may have had a word in the new title or instruction. */
  quotesOthers: boolean
}

/** For what the user changes on a page. */
export const BY_USER: Trust = { confirm: true, clean: true, quotesOthers: false }

export function updateSchedule(id: string, wanted: Patch, { confirm, clean, quotesOthers }: Trust): Schedule {
  return change(id, (schedule) => {
    const patch = { ...newWords(schedule, wanted), ...wanted }
    const isTainted = !clean && (isGiven(patch.instruction) || isGiven(patch.title))
    const isTrusted = !isTainted && (confirm || schedule.origin !== 'model')

    if (quotesOthers) schedule.quotesOthers = true
    else if (isGiven(patch.title) && isGiven(patch.instruction)) schedule.quotesOthers = false
    if (isGiven(patch.title)) schedule.title = titleOf(text(patch.title))
    if (isGiven(patch.instruction)) schedule.instruction = instructionOf(text(patch.instruction))
    if (isGiven(patch.spec)) retime(schedule, validateSpec(patch.spec))
    if (isTrusted) assign(schedule, patch)
    if (isTainted) schedule.origin = 'model'
    else if (isTrusted) makeUsers(schedule)
  })
}

/** A reminder that says its name and nothing else says the new one. A shorter name leaves it all that it has to say. */
function newWords(schedule: Schedule, { title, instruction }: Patch): Patch {
  const name = text(title).trim()
  const words = wordsToSay(schedule.instruction)
  const isNamedSo = words !== null && words === taskName(schedule)
  if (!name || isGiven(instruction) || !isNamedSo || words.includes(name)) return {}
  return { instruction: reminderOf(name) }
}

/** What its runs have noted so far may come from what others wrote, and would now steer a task that acts by itself. */
function makeUsers(schedule: Schedule): void {
  if (schedule.origin === 'model') writeTaskProgress(schedule.id, '')
  schedule.origin = 'user'
}

const isGiven = (value: unknown) => value !== undefined

function retime(schedule: Schedule, spec: ScheduleSpec): void {
  const before = schedule.spec
  // Another time of the day doesn't begin the count of the days anew.
  const keepsRhythm = spec.kind === 'every' && before.kind === 'every' && spec.n === before.n
  schedule.spec = keepsRhythm ? { ...spec, anchor: before.anchor } : spec
  schedule.nextRunAt = computeNextRun(schedule.spec)
  // A reminder is switched off by having rung, not only by the user.
  if (spec.kind === 'once' || before.kind === 'once') schedule.enabled = true
  delete schedule.deferredFromAt
  delete schedule.endedAt
  forgetRetries(schedule)
}

function assign(schedule: Schedule, { runner, workspaceId }: Patch): void {
  if (isGiven(runner)) schedule.runner = parseRunner(runner)
  if (isGiven(workspaceId)) {
    schedule.workspaceId = typeof workspaceId === 'string' && workspaceId ? workspaceId : undefined
  }
}
