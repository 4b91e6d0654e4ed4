// The user meets somebody today with whom a matter is open: the best day to bring it up.

import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf } from '../../../shared/dates/days.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { CHINESE_CHARACTER, HAN } from '../../../shared/words/east-asian.ts'
import { LEAD_MS, MORNING } from './dated-raise.ts'
import type { PlanEvent } from './plan-context.ts'
import { type RaisePlan, STOP_AFTER, type Standing } from './standing.ts'

/** Whoever is about to join has no time for it. */
const TOO_SOON_MS = 5 * 60 * 1000
const TITLE_CHARS = 60

export function meetingRaise(standing: Standing, events: PlanEvent[]): RaisePlan | null {
  const { loop, now } = standing
  const { who = [] } = loop
  const today = dayOf(now)
  const event = events
    .filter(({ start }) => start > now + TOO_SOON_MS && dayOf(start) === today)
    .sort((one, other) => one.start - other.start)
    .find((event) => personIn(event, who))
  if (!event) return null

  const slot = `event:${event.key}`
  if (isTaken(standing, slot, atLocal(today)) || isSpent(standing)) return null
  const isPrep = loop.kind === 'prep'
  const before = event.start - LEAD_MS
  const title = excerpt(inOneLine(event.title), 0, TITLE_CHARS)
  return {
    at: isPrep ? before : Math.min(atLocal(today, MORNING), before),
    slot,
    why: `the user meets ${personIn(event, who)} today at ${timeOfDay(new Date(event.start))} ("${title}")`,
    solo: isPrep,
  }
}

/** What is to be prepared is wanted right before the meeting, whatever was said in the morning. */
function isTaken({ loop, raises }: Standing, slot: string, midnight: number): boolean {
  return raises.some((raise) => raise.slot === slot || (loop.kind !== 'prep' && raise.at >= midnight))
}

function isSpent({ grade, raises, unansweredDays, isEvergreen }: Standing): boolean {
  if (isEvergreen) return false
  return (
    unansweredDays >= STOP_AFTER || (grade !== 'full' && raises.some(({ slot }) => slot.startsWith('event:')))
  )
}

const CHINESE_NAME = `[${HAN}]{2,}`
const LATIN_WORD = "\\p{Script=Latin}[\\p{Script=Latin}'\\-]+"
const NAME_PARTS = new RegExp(`${LATIN_WORD}|${CHINESE_NAME}`, 'gu')

/** The first of these people who is named in an event. */
function personIn(event: PlanEvent, who: string[]): string | undefined {
  const { text, words } = namesIn(event)
  return who.find((name) => {
    // A first name and a surname are enough: calendars often leave out the others.
    const parts = (name.toLowerCase().match(NAME_PARTS) ?? []).slice(0, 2)
    return (
      parts.length > 0 &&
      parts.every((part) => (CHINESE_CHARACTER.test(part) ? text.includes(part) : words.has(part)))
    )
  })
}

/** Each loop asks about the same events, and an invitation may be long. */
const readEvents = new WeakMap<PlanEvent, { text: string; words: Set<string> }>()

function namesIn(event: PlanEvent): { text: string; words: Set<string> } {
  const known = readEvents.get(event)
  if (known) return known
  const text = [event.title, ...event.attendees].join(' \n ').toLowerCase()
  const read = { text, words: new Set(text.match(NAME_PARTS)) }
  readEvents.set(event, read)
  return read
}
