// Finds the people whom the user meets often, in the calendar and in the recorded meetings.

import type { MeetingListItem } from '../../../shared/contract/meetings.ts'
import { dayOf, shiftDay } from '../../../shared/dates/days.ts'
import { isPlaceholderSpeaker } from '../../../shared/meetings/placeholder-speakers.ts'
import { inOneLine } from '../../../shared/text.ts'
import { isSelfMatch, LARGEST_GROUP, type Person } from './attendees.ts'
import {
  candidateName,
  cleanTitle,
  type MemoryCandidate,
  mostFrequent,
  withUniqueNames,
} from './memory-candidate.ts'
import type { PlannedEvent } from './planned-events.ts'

const MIN_MEETINGS = 3
const MOST_PEOPLE = 12
const TITLES_LISTED = 4
const REMEMBERED_DAYS = 120
const RECORDED_DAYS = 60
const DAY_MS = 24 * 60 * 60_000

const NAME_CHARS = 40
const PRONOUN = /^(?:you|me|them|我|你|他|她)$/i

interface Met {
  person: Person
  title: string
  at: number
  isUnanswered?: boolean
}

interface OftenMet {
  person: Person
  count: number
  titles: string[]
  expires: string
}

function oftenMet(met: Met[]): OftenMet[] {
  const groups = Map.groupBy(met, ({ person }) => person.email ?? person.name.toLowerCase())
  return [...groups.values()]
    .filter((group) => group.length >= MIN_MEETINGS)
    .sort((one, other) => other.length - one.length)
    .slice(0, MOST_PEOPLE)
    .map((group) => ({
      person: knownPerson(group),
      count: group.length,
      titles: mostFrequent(
        group.map(({ title }) => title).filter((title) => title),
        TITLES_LISTED,
      ),
      expires: shiftDay(dayOf(Math.max(...group.map(({ at }) => at))), REMEMBERED_DAYS),
    }))
}

/** In invitations that the user has not answered, a stranger may have put their own address beside the name of somebody else. */
function knownPerson(group: Met[]): Person {
  const person = fullest(group.map((met) => met.person))
  return group.every(({ isUnanswered }) => isUnanswered) ? { name: person.name } : person
}

/** Some events give only the address of a person, so the longest name is the one that doesn't change with the events. */
function fullest(people: Person[]): Person {
  return people.reduce((one, other) => (other.name.length > one.name.length ? other : one))
}

/** Two people with one name share a memory. The one whom the user meets more often gets it. */
export function peopleOfCalendar(events: PlannedEvent[], days: number): MemoryCandidate[] {
  const met = events.flatMap(({ people, title, start, isUnanswered }) =>
    people.map((person) => ({ person, title, at: start, isUnanswered })),
  )
  return withUniqueNames(
    oftenMet(met).map(({ person, count, titles, expires }) => ({
      ...aboutPerson(person),
      description: `${person.name} — in ${count} of your meetings${inBrackets(titles)}`,
      body: [
        `**${person.name}** is in ${count} of your meetings in the next ${days} days.`,
        `Meetings you share: ${titles.join(', ')}.`,
        ...(person.email ? [`Email: ${person.email}`] : []),
        'From the calendar.',
      ].join('\n'),
      expires,
    })),
  )
}

/** Returns the people of the meetings that were recorded in the last two months. */
export function planMeetingPeople(
  meetings: Pick<MeetingListItem, 'title' | 'startedAt' | 'participants'>[],
  self: string[] = [],
): MemoryCandidate[] {
  const since = Date.now() - RECORDED_DAYS * DAY_MS
  const met = meetings.flatMap(({ title, startedAt, participants }) => {
    const at = Date.parse(startedAt)
    const names = [...new Set(participants.map(inOneLine).filter((name) => name))]
    if (!(at >= since) || names.length > LARGEST_GROUP) return []
    return names
      .filter((name) => isName(name) && !self.some((me) => isSelfMatch(me, name.toLowerCase())))
      .map((name) => ({ person: { name }, title: cleanTitle(title), at }))
  })
  return withUniqueNames(
    oftenMet(met).map(({ person, count, titles, expires }) => ({
      ...aboutPerson(person),
      description: `${person.name} — in ${count} of your recorded meetings${inBrackets(titles)}`,
      body: [
        `**${person.name}** was in ${count} of your recorded meetings in the last ${RECORDED_DAYS} days.`,
        ...(titles.length > 0 ? [`Meetings you shared: ${titles.join(', ')}.`] : []),
        'From your meetings.',
      ].join('\n'),
      expires,
    })),
  )
}

function inBrackets(titles: string[]): string {
  return titles.length > 0 ? ` (${titles.slice(0, 2).join(', ')})` : ''
}

function isName(name: string): boolean {
  const isWord = name.length <= NAME_CHARS && /\p{L}/u.test(name)
  return isWord && !PRONOUN.test(name) && !isPlaceholderSpeaker(name)
}

function aboutPerson({ name, email }: Person) {
  return {
    name: candidateName('person', name),
    aliases: [name, ...(email ? [email] : []), 'colleague', '同事'],
    type: 'person',
    topic: 'people',
    people: [name],
  }
}
