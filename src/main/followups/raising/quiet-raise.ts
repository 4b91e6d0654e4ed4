// Plans the reminders of a loop that has no date, or whose date has passed: one soon after it was found, then fewer and
// fewer.

import { dayWords } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, MORNING, shiftDay } from '../../../shared/dates/days.ts'
import { type AssessedLoop, LAST_CALL_AFTER, type RaisePlan, STOP_AFTER } from './assess-loop.ts'

const FIRST_AFTER_DAYS = 1
/** For loops that wait for somebody else, so that they have time to answer. */
const FIRST_WAITING_AFTER_DAYS = 3
/**
 * How many days pass until the next reminder, when earlier ones were ignored on no day, on one day, or on more days.
 */
const QUIET_DAYS = [3, 4, 10]

/** Plans the first reminder of a loop without a date. */
export function firstRaise({ loop, raises }: AssessedLoop): RaisePlan | null {
  if (loop.due || loop.touchedAt || raises.length > 0) return null
  const created = dayOf(loop.createdAt)
  const label = loop.evidence[0]?.label
  const isWaiting = loop.kind === 'waiting'
  return {
    at: atLocal(shiftDay(created, isWaiting ? FIRST_WAITING_AFTER_DAYS : FIRST_AFTER_DAYS), MORNING),
    slot: 'first',
    why: isWaiting
      ? `waiting since ${dayWords(created)}${label ? ` (${label})` : ''}; nothing since is on record`
      : `came up on ${dayWords(created)}${label ? ` in ${label}` : ''} and has no date yet`,
    solo: false,
  }
}

/** Plans the next reminder after the first. */
export function quietRaise(assessed: AssessedLoop): RaisePlan | null {
  const { loop, grade, raises, unansweredDays, isEndless } = assessed
  if (grade !== 'full' || (unansweredDays >= STOP_AFTER && !isEndless)) return null
  const { touchedAt = 0, createdAt } = loop
  const quietSince = dayOf(Math.max(raises.at(-1)?.at ?? 0, touchedAt, createdAt))
  const gap = QUIET_DAYS[Math.min(unansweredDays, QUIET_DAYS.length - 1)]!
  const plan = { at: atLocal(shiftDay(quietSince, gap), MORNING), solo: false }

  if (unansweredDays >= LAST_CALL_AFTER && !isEndless) {
    const first = raises.find(({ at }) => at > touchedAt)
    const since = dayWords(first ? dayOf(first.at) : quietSince)
    const why = `raised ${unansweredDays} times since ${since} with no response — ask once whether it is still needed`
    return { ...plan, slot: 'last-call', why, lastCall: true }
  }
  const why =
    unansweredDays === 0
      ? `still open; the user last touched it on ${dayWords(quietSince)}`
      : `still open; last raised ${dayWords(quietSince)}, no response since`
  return { ...plan, slot: `quiet:${unansweredDays}`, why }
}
