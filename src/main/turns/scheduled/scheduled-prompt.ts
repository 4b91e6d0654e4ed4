import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import { longDate, timeOfDay, whenLabel } from '../../../shared/dates/day-labels.ts'
import { progressPrompt, readTaskProgress } from '../../tasks/schedules/progress-notes.ts'
import { lateSince } from '../../tasks/schedules/run-state.ts'

interface More {
  /** The id of the notes that earlier runs have left, or null to leave them out. One-time tasks never have any. */
  notes?: string | null
  /** Other facts that matter only this time. */
  facts?: readonly string[]
}

/** The question to the model, or to a coding agent, when a scheduled task is due. */
export function scheduledPrompt(schedule: Schedule, { notes = schedule.id, facts = [] }: More = {}): string {
  const { title, instruction, spec } = schedule
  const now = `${longDate()}, ${timeOfDay(new Date())}`
  const asked = `Scheduled task "${title}" fired at ${now}: ${instruction}`
  const canSkip =
    '(If the instruction says to skip under current conditions, reply with exactly SKIP and nothing else — the run is then discarded silently.)'
  const progress = spec.kind === 'once' || notes === null ? '' : progressPrompt(readTaskProgress(notes))
  return `${[asked, ...notesFor(schedule), ...facts, canSkip].join('\n\n')}${progress}`
}

function notesFor(schedule: Schedule): string[] {
  const { retryFromAt, begun, deferredFromAt, spec } = schedule
  if (retryFromAt) {
    const why = begun ? 'Ombrel was closed in the middle of it' : 'the assistant could not be reached then'
    return [late(retryFromAt, why), MAYBE_BEGUN]
  }
  if (deferredFromAt) return [late(deferredFromAt, 'the user was in a meeting')]
  // A routine is written for the moment at which it runs, and many people only start their computer after its time.
  const lateAt = spec.kind === 'once' ? lateSince(schedule, Date.now()) : null
  return lateAt ? [late(lateAt, 'the computer was off or busy then')] : []
}

function late(dueAt: number, why: string): string {
  return `NOTE: This task was due ${whenLabel(dueAt)} and comes only now, since ${why}. Acknowledge the delay in one short clause, and word what depends on the time as of now.`
}

export const MAYBE_BEGUN =
  'NOTE: An earlier try may have done parts of this task before it was cut off. Look first what is done, and send, create or change nothing a second time.'
