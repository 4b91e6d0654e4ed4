// Events of the user's calendars that calls add, move or cancel. An id says nothing to the user, so the event is looked up.

import { stampOf } from '../../../../shared/dates/day-labels.ts'
import { inOneLine } from '../../../../shared/text.ts'
import { list, record, text } from '../../../../shared/untrusted.ts'
import type { SkillCall } from './known-skill.ts'

export const CHANGES_EVENT = /^(?:update|edit|change|move|reschedule|patch|delete|remove|cancel)(?![a-z])/i

/** Of a new event: only the user then sees it. */
export function invitesNobody({ inner }: SkillCall): boolean {
  return !JSON.stringify(inner).includes('@')
}

export interface EventBehind {
  title: string
  when: string
  /** Whoever is invited hears of the change. */
  guests: string[]
}

/** As either calendar describes it. */
export function eventIn(found: Record<string, unknown>): EventBehind {
  const { summary, title, start, start_date, attendees } = found
  const { dateTime, date } = record(start)
  const begins = text(start_date ?? dateTime ?? date)
  return {
    title: inOneLine(text(summary ?? title)),
    when: begins.includes('T') ? stampOf(Date.parse(begins)) : begins,
    guests: list(attendees)
      .map(record)
      .filter(({ self }) => self !== true)
      .map(({ email, display_name }) => text(email ?? display_name)),
  }
}
