import type { CalendarEvent } from '../../src/shared/contract/calendar.ts'
import { ombrel } from '../ombrel.ts'
import { startErrorText } from './error-text.ts'

/** Joins the event's call and records it. Answers why that failed, or null when it runs or the user called it off. */
export async function recordEvent({ title, meetingUrl }: CalendarEvent): Promise<string | null> {
  try {
    const { ok, cancelled, error } = await ombrel.calendar.record({ title, meetingUrl })
    return ok || cancelled ? null : startErrorText(error)
  } catch (error) {
    return startErrorText(error)
  }
}
