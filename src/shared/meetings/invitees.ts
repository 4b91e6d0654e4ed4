import { inOneLine } from '../text.ts'
import { list, record, trimmed } from '../untrusted.ts'

/** Somebody, or a room, that a calendar event invites. */
export interface Invitee {
  /** Empty when unknown. */
  name: string
  email?: string
  /** The signed-in user. */
  self?: true
  resource?: true
  declined?: true
}

const MOST_INVITEES = 60
/** Names go into prompts, patterns and e-mails, and anybody can send an invitation: one is a single short line. */
const NAME_CHARS = 200
const EMAIL = /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]{2,}$/

/** Whether this is one e-mail address, as far as its letters tell. */
export function isEmailAddress(text: string): boolean {
  return EMAIL.test(text)
}

const ROOM_DOMAIN = '@resource.calendar.google.com'

export function isRoomAddress(address: string): boolean {
  return address.endsWith(ROOM_DOMAIN)
}

/** The invitees among the attendees of a calendar event, whatever calendar wrote them. */
export function normalizeInvitees(attendees: unknown): Invitee[] {
  return list(attendees).flatMap(asInvitee).slice(0, MOST_INVITEES)
}

function asInvitee(attendee: unknown): Invitee[] {
  if (typeof attendee === 'string') return named(inOneLine(attendee))
  const entry = record(attendee)
  const email = trimmed(entry.email).toLowerCase()
  const isAddress = EMAIL.test(email)
  const called = inOneLine(trimmed(entry.displayName) || trimmed(entry.display_name) || trimmed(entry.name))
  const name = isAddress && namesAddress(called) ? '' : called
  if (!name && !isAddress) return []

  const isRoom = entry.resource === true || isRoomAddress(email)
  const hasDeclined = [entry.responseStatus, entry.response_status].map(trimmed).includes('declined')
  return [
    {
      name: name.slice(0, NAME_CHARS),
      ...(isAddress && { email }),
      ...(entry.self === true && { self: true }),
      ...(isRoom && { resource: true }),
      ...(hasDeclined && { declined: true }),
    },
  ]
}

/** Mail would go to somebody else than the address that such a name shows. */
export function namesAddress(name: string): boolean {
  return name.split(/[\s<>()"']/).some(isEmailAddress)
}

/** Some calendars give only one text, which is an address or a name. */
function named(text: string): Invitee[] {
  if (!text) return []
  return [EMAIL.test(text) ? { name: '', email: text.toLowerCase() } : { name: text.slice(0, NAME_CHARS) }]
}
