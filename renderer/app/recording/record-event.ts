import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { ombrel } from '../../ombrel.ts'
import { startProblem } from './starting.ts'

/** Joins the event's call and records it. Answers what the page should say if that fails. */
export async function recordEvent({ title, meetingUrl }: CalendarEvent): Promise<string | null> {
  try {
    const { ok, cancelled, error } = await ombrel.calendar.record({ title, meetingUrl })
    return ok || cancelled ? null : startProblem(error)
  } catch (error) {
    return startProblem(error)
  }
}
