// Finds the link and the rooms that the user's meetings usually have.

import { inOneLine } from '../../../shared/text.ts'
import { type MemoryCandidate, mostFrequent } from './memory-candidate.ts'
import type { PlannedEvent } from './planned-events.ts'

const MIN_EVENTS = 3
const MIN_SERIES = 2
const ROOMS_LISTED = 5
const LINK_TITLES = 5
const ROOM_TITLES = 3
const ROOM_CHARS = 70

/** With a few invitations, a stranger could make their own link the usual one. So only those that the user has answered count. */
export function usualPlaces(events: PlannedEvent[], days: number, expires: string): MemoryCandidate[] {
  const answered = events.filter(({ isUnanswered }) => !isUnanswered)
  return [...usualLink(answered, days, expires), ...usualRooms(answered, expires)]
}

function usualLink(events: PlannedEvent[], days: number, expires: string): MemoryCandidate[] {
  const [group] = mostUsed(events, ({ event }) => linkKey(event.meetingUrl)).filter(
    (uses) => new Set(uses.map(({ series }) => series)).size >= MIN_SERIES,
  )
  if (!group) return []
  const series = new Set(group.map((use) => use.series)).size
  const titles = mostFrequent(titlesOf(group), LINK_TITLES).join(', ')
  return [
    {
      name: 'usual-meeting-link',
      description: `Your usual meeting link (used for ${series} different meetings)`,
      body: [
        `Join link used across your meetings: ${group[0]!.event.meetingUrl}`,
        `Seen on: ${titles} (${group.length} meetings in the next ${days} days).`,
        'Use it when the user asks to set up a call and names no other link. From the calendar.',
      ].join('\n'),
      expires,
      aliases: ['zoom', 'meeting link', 'join link', '会议链接', 'meet', 'teams'],
      type: 'fact',
      topic: 'work',
    },
  ]
}

function usualRooms(events: PlannedEvent[], expires: string): MemoryCandidate[] {
  const groups = mostUsed(events, ({ event }) => roomOf(event.location).toLowerCase()).slice(0, ROOMS_LISTED)
  if (groups.length === 0) return []
  const rooms = groups.map((uses) => ({ room: roomOf(uses[0]!.event.location), uses }))
  const lines = rooms.map(({ room, uses }) => {
    const titles = mostFrequent(titlesOf(uses), ROOM_TITLES).join(', ')
    return `- ${room} — ${uses.length} meetings (${titles})`
  })
  const names = rooms.slice(0, 3).map(({ room }) => room)
  return [
    {
      name: 'usual-meeting-places',
      description: `Where your meetings usually are: ${names.join(', ')}`,
      body: [
        ...lines,
        'Suggest one of these when the user asks to book a room and names none. From the calendar.',
      ].join('\n'),
      expires,
      aliases: ['meeting room', 'room', 'location', '会议室', '地点'],
      type: 'fact',
      topic: 'work',
    },
  ]
}

const titlesOf = (events: PlannedEvent[]) => events.map(({ title }) => title)

/** Groups the events by a place, and returns the groups of places that are used often, the largest first. */
function mostUsed(events: PlannedEvent[], placeOf: (event: PlannedEvent) => string): PlannedEvent[][] {
  const groups = Map.groupBy(events, placeOf)
  groups.delete('')
  return [...groups.values()]
    .filter((group) => group.length >= MIN_EVENTS)
    .sort((one, other) => other.length - one.length)
}

/** Returns an empty text for a location that is a link or an address with directions. */
export function roomOf(location = ''): string {
  const room = inOneLine(location)
  return /https?:\/\//i.test(room) || room.length > ROOM_CHARS ? '' : room
}

/** Returns what all copies of a link have in common. Some carry a password, and others don't. */
function linkKey(url = ''): string {
  const address = URL.parse(url)
  return address ? `${address.host}${address.pathname}`.replace(/(?<!\/)\/+$/, '').toLowerCase() : ''
}
