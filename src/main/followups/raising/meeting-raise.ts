// Plans a reminder of a loop for a day on which the user meets a person who is involved in it.

import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, MORNING } from '../../../shared/dates/days.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { CHINESE_CHARACTER, HAN } from '../../../shared/words/east-asian.ts'
import { type AssessedLoop, type RaisePlan, STOP_AFTER } from './assess-loop.ts'
import { noticeBefore } from './notice-time.ts'
import type { PlanEvent } from './plan-context.ts'

/**
 * A meeting that begins sooner than this is left out, since the user is about to join and has no time for a reminder.
 */
const TOO_SOON_MS = 5 * 60 * 1000
const TITLE_CHARS = 60

export function meetingRaise(assessed: AssessedLoop): RaisePlan | null {
  const { loop, now, events } = assessed
  const { who = [] } = loop
  const today = dayOf(now)
  const event = events
    .filter(({ start }) => start > now + TOO_SOON_MS && dayOf(start) === today)
    .sort((one, other) => one.start - other.start)
    .find((event) => personIn(event, who))
  if (!event) return null

  const slot = `event:${event.key}`
  if (isTaken(assessed, slot, atLocal(today)) || isSpent(assessed)) return null
  const isPrep = loop.kind === 'prep'
  const before = noticeBefore(event.start, events)
  const title = excerpt(inOneLine(event.title), 0, TITLE_CHARS)
  return {
    at: isPrep ? before : Math.min(atLocal(today, MORNING), before),
    slot,
    why: `the user meets ${personIn(event, who)} today at ${timeOfDay(new Date(event.start))} ("${title}")`,
    solo: isPrep,
  }
}

/**
 * Whether the user was already reminded of this for this meeting, or at all today. Something to prepare is brought up
 * again right before the meeting even if it was mentioned in the morning.
 */
function isTaken({ loop, raises }: AssessedLoop, slot: string, midnight: number): boolean {
  return raises.some((raise) => raise.slot === slot || (loop.kind !== 'prep' && raise.at >= midnight))
}

function isSpent({ grade, raises, unansweredDays, isEndless }: AssessedLoop): boolean {
  if (isEndless) return false
  return (
    unansweredDays >= STOP_AFTER || (grade !== 'full' && raises.some(({ slot }) => slot.startsWith('event:')))
  )
}

const CHINESE_NAME = `[${HAN}]{2,}`
const LATIN_WORD = "\\p{Script=Latin}[\\p{Script=Latin}'\\-]+"
const NAME_PARTS = new RegExp(`${LATIN_WORD}|${CHINESE_NAME}`, 'gu')

/** Returns the first of these people whose name is in the title or among the attendees of an event. */
function personIn(event: PlanEvent, who: string[]): string | undefined {
  const { text, words } = namesIn(event)
  return who.find((name) => {
    // Only the first two parts of a name are compared, since calendars often leave out the others.
    const parts = (name.toLowerCase().match(NAME_PARTS) ?? []).slice(0, 2)
    return (
      parts.length > 0 &&
      parts.every((part) => (CHINESE_CHARACTER.test(part) ? text.includes(part) : words.has(part)))
    )
  })
}

/** The names in events, kept because each loop is compared with the same events and these can have many attendees. */
const readEvents = new WeakMap<PlanEvent, { text: string; words: Set<string> }>()

function namesIn(event: PlanEvent): { text: string; words: Set<string> } {
  const known = readEvents.get(event)
  if (known) return known
  const text = [event.title, ...event.attendees].join(' \n ').toLowerCase()
  const read = { text, words: new Set(text.match(NAME_PARTS)) }
  readEvents.set(event, read)
  return read
}
