import type { Schedule } from '../../../shared/contract/schedules.ts'
import { isPlainReminder } from '../../../shared/plain-reminder.ts'
import { noteFireDelivered } from '../../tasks/schedules/schedule-retries.ts'
import { remind } from './remind.ts'

/** Carries out a task that is due. */
export async function runScheduledTask(schedule: Schedule): Promise<void> {
  const { id, instruction, spec } = schedule
  if (isPlainReminder(instruction) || spec.kind === 'once') {
    // There is no assistant yet who could do a task that comes once, and it won't come again: the user hears of it.
    await remind(schedule)
  } else {
    // A routine that needs the assistant says nothing until there is one, and comes again at its next time.
    console.log(`[schedules] ${id} needs the assistant: left until its next time`)
  }
  noteFireDelivered(id)
}
