// What the skills for Apple Calendar and Google Calendar have in common.

import { stampOf } from '../../../shared/dates/day-labels.ts'
import { inOneLine } from '../../../shared/text.ts'
import { list, record, text } from '../../../shared/untrusted.ts'

export const CHANGES_EVENT = /^(?:update|edit|change|move|reschedule|patch|delete|remove|cancel)(?![a-z])/i

/** The event that a call changes or cancels. */
export interface EventOfCall {
  title: string
  when: string
  /** The call changes all dates of a series, of which `when` is the first one that is known. */
  isSeries: boolean
  /** The guests are told about each change. */
  guests: string[]
}

/** Reads an event in the form of Apple Calendar or of Google Calendar. */
export function eventIn(found: Record<string, unknown>): EventOfCall {
  const { summary, title, start, start_date, attendees, recurrence } = found
  const { dateTime, date } = record(start)
  const begins = text(start_date ?? dateTime ?? date)
  return {
    title: inOneLine(text(summary ?? title)),
    when: begins.includes('T') ? stampOf(Date.parse(begins)) : begins,
    isSeries: list(recurrence).length > 0,
    guests: list(attendees)
      .map(record)
      .filter(({ self }) => self !== true)
      .map(({ email, display_name }) => text(email ?? display_name)),
  }
}
