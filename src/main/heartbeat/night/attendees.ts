// Reads who is invited to an event, apart from the user.

import type { CalendarEvent } from '../../../shared/contract/calendar.ts'
import { emailsIn, type Invitee } from '../../../shared/meetings/invitees.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'

export interface Person {
  name: string
  email?: string
}

/** In larger meetings, most people don't know each other. */
export const LARGEST_GROUP = 8

const ATTENDEE_CHARS = 200
const NAME_CHARS = 40

/** Returns the people of an event without the user and the rooms. Empty when there are too many to know each other. */
export function colleaguesIn({ attendees = [], invitees = [] }: CalendarEvent, self: string[]): Person[] {
  const people = invitees.filter(({ resource }) => !resource)
  // Some calendars only give the texts of the attendees, which are names or addresses.
  const present = people.length > 0 ? people : attendees.filter((attendee) => attendee.trim())
  if (present.length > LARGEST_GROUP) return []
  return present.flatMap((one) => {
    if (typeof one !== 'string' && one.self) return []
    const person = attendeeIdentity(typeof one === 'string' ? one : textOf(one))
    return person && !isUser(self, person) ? [person] : []
  })
}

function textOf({ name, email = '' }: Invitee): string {
  return name && email ? `${name} <${email}>` : name || email
}

/** Reads an attendee such as "Ann Lee <ann@example.com>" or "ann@example.com". */
function attendeeIdentity(attendee: string): Person | null {
  const text = excerpt(inOneLine(attendee), 0, ATTENDEE_CHARS)
  const [email] = emailsIn(text)
  const written = text.replace(/<[^<>]*>/g, '').trim()
  const name = written.toLowerCase() === email ? email.split('@')[0]! : written
  if (!/[\p{L}\p{N}]/u.test(name)) return null
  return { name: excerpt(name, 0, NAME_CHARS), ...(email && { email }) }
}

function isUser(self: string[], { name, email }: Person): boolean {
  return self.some((me) => isSelfMatch(me, name.toLowerCase()) || (me !== '' && me === email))
}

/**
 * Whether a name is the user's. `me` is the user's name or address, and both are in lower case. "Ann" doesn't match "Ann Lee",
 * who may be a colleague.
 */
export function isSelfMatch(me: string, name: string): boolean {
  return me !== '' && (name === me || (me.includes('@') && name.includes(me)))
}
