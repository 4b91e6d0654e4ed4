// What the skills for Apple Calendar and Google Calendar have in common.

import { stampOf } from '../../../shared/dates/day-labels.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { list, record, text } from '../../../shared/untrusted.ts'
import type { Behind } from './known-skill.ts'

export const CHANGES_EVENT = /^(?:update|edit|change|move|reschedule|patch|delete|remove|cancel)(?![a-z])/i

/** Whether a change also replaces what the event says: who wants to move it doesn't want that. Some models repeat its title. */
export const rewritesEvent = (fields: Record<string, unknown>, title = '') =>
  ['title', 'summary', 'notes', 'description', 'location', 'url'].some(
    (name) => name in fields && !(title && fields[name] === title),
  )

/**
 * Reads the event that a call changes, in the form of Apple Calendar or of Google Calendar. Without `changes`, the call deletes it.
 */
export function eventBehind(found: Record<string, unknown>, changes?: Record<string, unknown>): Behind {
  const { summary, title, start, start_date, attendees, recurrence, organizer } = found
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
  const emptied = emptiedIn(found, changes)
  return {
    name,
    people,
    // "Cancel my yoga on Thursday" means one date, and what was emptied has no earlier version: the user has to see what goes.
    ...((emptied || when !== 'on now') && { reaches: 'somebody' as const }),
    texts: {
      event: name,
      [when]: momentOf(begins),
      // Only Google Calendar tells who has invited them.
      [record(organizer).self === true ? 'invited by you' : 'guests']: people.join(', '),
      'says now': emptied || goneWith(found, changes),
    },
  }
}

/** An event of a whole day only has a date. */
export const momentOf = (begins: string) => (begins.includes('T') ? stampOf(Date.parse(begins)) : begins)

const notesIn = ({ notes, description = notes, body = description }: Record<string, unknown>) => body

const WORDS_CHARS = 4000

/** What somebody can see of a text. */
export const visible = (words: unknown) =>
  text(words)
    .replace(/\p{Default_Ignorable_Code_Point}+/gu, '')
    .trim()

/** What is deleted or replaced, as far as a card needs it. */
const shortened = (words: unknown) => excerpt(visible(words), 0, WORDS_CHARS)

/** The notes of an event or a reminder that is deleted or gets other ones. */
export function goneWith(found: Record<string, unknown>, changes?: Record<string, unknown>): string {
  if (changes && notesIn(changes) === undefined) return ''
  return [notesIn(found), changes ? '' : found.location].map(shortened).filter(Boolean).join('\n')
}

/** What an event or a reminder says in a field that a call empties. Hurried models pass an empty text for what they don't want to change. */
export const emptiedIn = (found: Record<string, unknown>, changes: Record<string, unknown> = {}) =>
  Object.keys(changes)
    .filter((name) => (changes[name] ?? '') === '')
    .map((name) => shortened(found[name]))
    .filter(Boolean)
    .join('\n')
