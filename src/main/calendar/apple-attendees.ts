// Gets the people of events in the Mac's own calendar, which lists events without them: it has to be asked about one
// event at a time.

import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import {
  type Invitee,
  isRoomAddress,
  namesAddress,
  shortened,
  userHasNotAnswered,
} from '../../shared/meetings/invitees.ts'
import { inOneLine } from '../../shared/text.ts'
import { list, record, trimmed } from '../../shared/untrusted.ts'
import { readSetting } from '../foundation/settings.ts'
import { accountDisplayName } from '../gateway/gateway.ts'
import { getIdentity } from '../service/local-service.ts'
import { callSkill } from '../service/skills.ts'
import { isOnNow } from './pick-event.ts'

const TIMEOUT_MS = 15_000
const MOST_ASKED = 4
const NAME_CHARS = 200
/** An address doesn't need a dot, since it may belong to a company's own network. */
const ADDRESS = /^[^\s@]+@[^\s@]+$/

/** Returns the events, and adds the invitees to those that are on now. */
export async function withAppleAttendees(events: CalendarEvent[], now: number): Promise<CalendarEvent[]> {
  const lacking = events.filter((event) => event.id && !event.invitees?.length && isOnNow(event, now))
  if (lacking.length === 0) return events
  const own = await ownIdentity()
  const known = new Map<CalendarEvent, Invitee[]>()
  for (const event of lacking.slice(0, MOST_ASKED)) known.set(event, await attendeesOf(event, own))
  return events.map((event) => (known.get(event)?.length ? { ...event, invitees: known.get(event) } : event))
}

const MOST_WITH_ANSWER = 100

/**
 * Marks the events whose invitations the user has not answered. Most occurrences of a meeting have the same id, so the
 * calendar is asked about few of them; what it isn't asked about counts as not answered.
 */
export async function withAppleAnswers(events: CalendarEvent[]): Promise<CalendarEvent[]> {
  const unanswered = new Set(events.flatMap(({ id }) => id || []))
  if (unanswered.size === 0) return events
  const own = await ownIdentity()
  const ask = async (id: string) => {
    if (!userHasNotAnswered(await attendeesOf({ id }, own))) unanswered.delete(id)
  }
  await Promise.all([...unanswered].slice(0, MOST_WITH_ANSWER).map(ask))
  const user: Invitee = { name: '', self: true, unanswered: true }
  return events.map((event) =>
    event.id && unanswered.has(event.id) ? { ...event, invitees: [user] } : event,
  )
}

interface OwnIdentity {
  address: string
  names: string[]
}

/** What may identify the user in a list of invitees, in lower case. */
async function ownIdentity(): Promise<OwnIdentity> {
  const { email = '' } = await getIdentity()
  const { selfName } = readSetting('whoIsSpeaking')
  const names = [selfName, await accountDisplayName()].map((name) => inOneLine(name).toLowerCase())
  return { address: email.trim().toLowerCase(), names: names.filter((name) => name) }
}

async function attendeesOf(
  { id, location }: Pick<CalendarEvent, 'id' | 'location'>,
  own: OwnIdentity,
): Promise<Invitee[]> {
  try {
    const { attendees } = await callSkill('apple-calendar', 'list_attendees', { event_uid: id }, TIMEOUT_MS)
    return appleInvitees(attendees, own, placesIn(location))
  } catch {
    return []
  }
}

/**
 * Reads the invitees of an event. The user is added when nobody in the list is recognised as them, since the event is
 * in their calendar.
 */
function appleInvitees(attendees: unknown, { address, names }: OwnIdentity, places: string[]): Invitee[] {
  const invitees = list(attendees).flatMap((attendee) => invitee(record(attendee), address, places))
  if (invitees.length === 0 || invitees.some(({ self }) => self)) return shortened(invitees)
  // Many people are invited at an address other than that of their account. If two invitees have the user's name, one
  // is somebody else.
  const [user, ...namesakes] = invitees.filter(({ name }) => names.includes(name.toLowerCase()))
  if (user && namesakes.length === 0) {
    return shortened(invitees.map((one) => (one === user ? { ...user, self: true } : one)))
  }
  return shortened([...invitees, { name: '', self: true }])
}

/**
 * Returns the places of an event in lower case. The Mac's calendar doesn't say which invitees are rooms, but a booked
 * room is also named as the place.
 */
function placesIn(location = ''): string[] {
  return [location, ...location.split(/[;,]/)].map((place) => inOneLine(place).toLowerCase()).filter(Boolean)
}

function invitee(
  { display_name, email, participation_status }: Record<string, unknown>,
  own: string,
  places: string[],
): Invitee[] {
  const address = trimmed(email).toLowerCase()
  const name = inOneLine(trimmed(display_name))
  if (!name && !address) return []
  const isAddress = name.toLowerCase() === address || (address && namesAddress(name))
  const answer = trimmed(participation_status).toLowerCase()
  const isRoom = isRoomAddress(address) || places.includes(name.toLowerCase())
  return [
    {
      name: isAddress ? '' : name.slice(0, NAME_CHARS),
      ...(ADDRESS.test(address) && { email: address }),
      ...(own && address === own && { self: true }),
      ...(isRoom && { resource: true }),
      ...(answer === 'declined' && { declined: true }),
      ...(answer === 'pending' && { unanswered: true }),
    },
  ]
}
