import { inOneLine } from '../text.ts'
import { list, record, trimmed } from '../untrusted.ts'

/** A person or a room that is invited to a calendar event. */
export interface Invitee {
  /** The name; empty if unknown. */
  name: string
  email?: string
  /** The signed-in user. */
  self?: true
  /** This is a room or a device, not a person. */
  resource?: true
  declined?: true
  /** The calendar says that this person has not answered yet. */
  unanswered?: true
}

const MOST_INVITEES = 60
/** Anybody can send an invitation, and its names get into prompts, patterns and emails, so each is cut to a short line. */
const NAME_CHARS = 200
const EMAIL = /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]{2,}$/

/** Whether a text has the form of an email address. */
export function isEmailAddress(text: string): boolean {
  return EMAIL.test(text)
}

const EMAILS = /(?<![\w.%+-])[\w.%+-]{1,64}@[a-z\d-]+(?:\.[a-z\d-]+)+/gi

/** Returns the email addresses in a text, in lower case. */
export function emailsIn(text: string): string[] {
  return (text.match(EMAILS) ?? []).map((email) => email.toLowerCase())
}

const ROOM_DOMAIN = '@resource.calendar.google.com'

export function isRoomAddress(address: string): boolean {
  return address.endsWith(ROOM_DOMAIN)
}

/** The invitees of a calendar event, from the attendees in the form of any calendar. */
export function normalizeInvitees(attendees: unknown): Invitee[] {
  return shortened(list(attendees).flatMap(asInvitee))
}

/** Cuts a long list of invitees, but never the user out of it: they would count as not invited. */
export function shortened(invitees: Invitee[]): Invitee[] {
  const user = invitees.find(({ self }) => self)
  const first = invitees.slice(0, MOST_INVITEES)
  return user && !first.includes(user) ? [user, ...first.slice(1)] : first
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
  const answers = [entry.responseStatus, entry.response_status].map(trimmed)
  return [
    {
      name: name.slice(0, NAME_CHARS),
      ...(isAddress && { email }),
      ...(entry.self === true && { self: true }),
      ...(isRoom && { resource: true }),
      ...(answers.includes('declined') && { declined: true }),
      ...(answers.includes('needsAction') && { unanswered: true }),
    },
  ]
}

export function userHasDeclined(invitees: readonly Invitee[] = []): boolean {
  return invitees.some(({ self, declined }) => self && declined)
}

/** Whether the user has not answered the invitation yet. Anybody may have sent it. */
export function userHasNotAnswered(invitees: readonly Invitee[] = []): boolean {
  return invitees.some(({ self, unanswered }) => self && unanswered)
}

/** Whether a name contains an email address. It could differ from the address to which mail is sent. */
export function namesAddress(name: string): boolean {
  return name.split(/[\s<>()"']/).some(isEmailAddress)
}

/** An invitee of a calendar that gives only one text, which is an address or a name. */
function named(text: string): Invitee[] {
  if (!text) return []
  return [EMAIL.test(text) ? { name: '', email: text.toLowerCase() } : { name: text.slice(0, NAME_CHARS) }]
}
