import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { ombrel } from '../../ombrel.ts'
import { startProblem } from './starting.ts'

/** Joins the event's call and records it. Returns what to tell the user when that fails, else null. */
export async function recordEvent({ title, meetingUrl }: CalendarEvent): Promise<string | null> {
  try {
    const { ok, cancelled, error } = await ombrel.calendar.record({ title, meetingUrl })
    return ok || cancelled ? null : startProblem(error)
  } catch (error) {
    return startProblem(error)
  }
}
