// What the skills for Apple Calendar and Google Calendar have in common.

import { stampOf } from '../../../shared/dates/day-labels.ts'
import { inOneLine } from '../../../shared/text.ts'
import { list, record, text } from '../../../shared/untrusted.ts'
import { shareTerms, terms } from '../../../shared/words/terms.ts'
import type { Behind } from './known-skill.ts'

export const CHANGES_EVENT = /^(?:update|edit|change|move|reschedule|patch|delete|remove|cancel)(?![a-z])/i

/** Whether a change also replaces what the event says: who wants to move it doesn't want that. */
export const rewritesEvent = (fields: Record<string, unknown>) =>
  ['title', 'summary', 'notes', 'description', 'location', 'url'].some((name) => name in fields)

/** Reads the event that a call changes or cancels, in the form of Apple Calendar or of Google Calendar. */
export function eventBehind(found: Record<string, unknown>, changes: Record<string, unknown>): Behind {
  const { summary, title, start, start_date, attendees, recurrence } = found
  const { dateTime, date } = record(start)
  const name = inOneLine(text(summary ?? title))
  const begins = text(start_date ?? dateTime ?? date)
  // The guests are told about each change.
  const people = list(attendees)
    .map(record)
    .filter(({ self }) => self !== true)
    .map(({ email, display_name }) => text(email ?? display_name))
  // The call changes all dates of a series, of which only the first one may be known.
  const when = list(recurrence).length > 0 ? 'every date from' : 'on now'
  const moment = begins.includes('T') ? stampOf(Date.parse(begins)) : begins
  const lost = lostNotes(found, changes)
  return {
    name,
    people,
    // "Cancel my yoga on Thursday" means one date, and notes have no earlier version: the user has to see what goes.
    ...((lost || when !== 'on now') && { reaches: 'somebody' as const }),
    texts: { event: name, [when]: moment, guests: people.join(', '), 'says now': lost },
  }
}

/**
 * What an event or a reminder says, if a call would leave less than half of its notes, or empty a field. Hurried models also pass an empty
 * text for what they don't want to change.
 */
export function lostNotes(found: Record<string, unknown>, changes: Record<string, unknown>): string {
  const [before, after] = [found, changes].map(({ notes, description = notes, body = description }) => body)
  const isKept = typeof after !== 'string' || shareTerms(termSet(before), termSet(after), 0.5)
  const emptied = Object.keys(changes).filter((name) => changes[name] === '')
  const lost = [isKept ? '' : text(before), ...emptied.map((name) => text(found[name]))]
  return [...new Set(lost.map((words) => words.trim()))].filter(Boolean).join('\n')
}

const termSet = (words: unknown) => new Set(terms(text(words)))
