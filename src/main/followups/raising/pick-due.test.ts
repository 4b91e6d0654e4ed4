/*
 * Checks which due reminders pickDue puts into one message, in which order, and how many it holds
 * back. The tests build loops with loopOf, and pick turns the result into plain titles, so that an
 * expected list reads like the message itself. The times of the reminders come from the real
 * planRaise, so a change to the planning rules can also alter the results here. Nearly all tests
 * run on one Friday, and the hour matters as much as the day.
 */
import { expect, test } from 'vitest'
import { openLoop, planAt } from '../../../testing/open-loop.ts'
import type { FollowUpLoop, RaiseRow } from '../loop.ts'
import { pickDue } from './pick-due.ts'
import type { PlanContext } from './plan-context.ts'

/**
 * A string without an offset is read as local time, so the tests mean the same hour in whatever
 * time zone they run.
 */
const at = (local: string) => new Date(local).getTime()

/** A loop that was found on 3 November, ten days before the Friday of these tests. */
const loopOf = (what: string, fields: Partial<FollowUpLoop> = {}) =>
  openLoop('2026-11-03T15:00', { what, ...fields })

const raised = (day: string, slot: string): RaiseRow => ({
  at: at(`${day}T09:00`),
  day,
  slot,
  channel: 'note',
})

function pick(loops: FollowUpLoop[], now: string, fields: Partial<PlanContext> = {}) {
  const { picks, solo, held } = pickDue(loops, planAt(now, fields))
  return { picks: picks.map(({ loop }) => loop.what), solo, held }
}

const TODAY = '2026-11-13'
/**
 * Several tests share this object, so one that needs other fields spreads it into a copy.
 */
const dueToday = loopOf('deadline today', {
  kind: 'deadline',
  stakes: 3,
  due: TODAY,
  raises: [raised('2026-11-12', `ahead:${TODAY}`)],
})

test('the five most urgent loops are chosen, the most urgent first', () => {
  const loops = [
    loopOf('small, never raised', { stakes: 1 }),
    loopOf('small, today', { stakes: 1, due: TODAY }),
    loopOf('deadline on Monday', { kind: 'deadline', stakes: 3, due: '2026-11-16' }),
    dueToday,
    loopOf('today', { due: TODAY }),
    loopOf('not asked for', { origin: 'inferred', confidence: 0.6 }),
    loopOf('yesterday', { due: '2026-11-12', raises: [raised('2026-11-12', 'due:2026-11-12')] }),
    loopOf('raised a week ago', { raises: [raised('2026-11-06', 'first')] }),
    loopOf('not yet due', { stakes: 3, due: '2026-11-30' }),
  ]
  // Eight of the nine loops are due and five fit, which leaves three held; the one due on the 30th
  // isn't counted at all. Stakes count double and urgency one and a half times: the deadline today
  // gets 6 + 7.5 = 13.5, the one on Monday 6 + 4.5 = 10.5, and the small one for today 2 + 7.5 =
  // 9.5, each plus the same points for origin and confidence.
  expect(pick(loops, `${TODAY}T09:10`)).toEqual({
    picks: ['deadline today', 'today', 'deadline on Monday', 'yesterday', 'small, today'],
    solo: false,
    held: 3,
  })
})

test('loops that are equally urgent are sorted by date, then by age', () => {
  const older = { createdAt: at('2026-11-02T15:00') }
  const loops = [
    loopOf('first'),
    loopOf('second'),
    loopOf('oldest', older),
    loopOf('the 11th', { due: '2026-11-11' }),
    loopOf('the 10th', { due: '2026-11-10' }),
    loopOf('the 10th, older', { due: '2026-11-10', ...older }),
  ]
  // "first" and "second" tie in everything, so the stable sort keeps their order in the array, and
  // "second" is the sixth that finds no room.
  expect(pick(loops, `${TODAY}T09:10`).picks).toEqual([
    'the 10th, older',
    'the 10th',
    'the 11th',
    'oldest',
    'first',
  ])
})

test('a loop with a fixed time comes first, even if it is not important', () => {
  const overdue = Array.from({ length: 6 }, (_, at) =>
    loopOf(`overdue ${at}`, { stakes: 3, due: '2026-11-11' }),
  )
  const soon = { ...dueToday, what: 'at half past nine', stakes: 1, dueTime: '09:30' } as const
  // The notice for 09:30 is planned for 08:45, so it is due at 08:50. Its fixed time adds 100
  // points, far more than the stakes of the others can make up for.
  const { picks, solo, held } = pick([...overdue, soon], `${TODAY}T08:50`)
  expect([picks[0], picks.length, solo, held]).toEqual(['at half past nine', 5, true, 2])
})

test('who reads the note of the day before nine gets all that is due on this day, but no fixed time too early', () => {
  const loops = [
    loopOf('today', { due: TODAY }),
    loopOf('at half past nine', { due: TODAY, dueTime: '09:30' }),
    loopOf('yesterday', { due: '2026-11-12', raises: [raised('2026-11-12', 'due:2026-11-12')] }),
  ]
  // At 06:30, what is planned for nine already counts as due. The fixed time keeps its own moment,
  // 08:45, and isn't reported as held because it isn't due yet.
  expect(pick(loops, `${TODAY}T06:30`)).toEqual({ picks: ['today', 'yesterday'], solo: false, held: 0 })
  // Only this loop is recorded as raised, so "yesterday" is picked again below.
  loops[0]!.raises.push({ ...raised(TODAY, `due:${TODAY}`), at: at(`${TODAY}T06:30`) })
  expect(pick(loops, `${TODAY}T09:10`).picks).toEqual(['at half past nine', 'yesterday'])
})

test('a loop with somebody whom the user meets today comes after a deadline and before an old promise', () => {
  const loops = [
    loopOf('raised a week ago', { raises: [raised('2026-11-06', 'first')] }),
    loopOf('offer of Lena', { kind: 'waiting', who: ['Lena'] }),
    dueToday,
  ]
  const events = [{ key: 'e1', title: 'Sync', start: at(`${TODAY}T15:00`), attendees: ['Lena Park'] }]
  // The slots "event:" and "due:" are equally urgent, so the higher stakes put the deadline first.
  // The old promise has a "quiet:" slot, which gets the least urgency.
  expect(pick(loops, `${TODAY}T09:10`, { events })).toEqual({
    picks: ['deadline today', 'offer of Lena', 'raised a week ago'],
    solo: false,
    held: 0,
  })
})

test('a single loop without a date waits up to two days for others', () => {
  const promise = loopOf('promise', { createdAt: at('2026-11-12T15:00') })
  const alone = (now: string) => pick([promise], now)
  // The first reminder is planned for the 13th at nine, so on the evening before nothing is due
  // and nothing is held.
  expect(alone('2026-11-12T23:59')).toEqual({ picks: [], solo: false, held: 0 })
  expect(alone(`${TODAY}T09:05`)).toEqual({ picks: [], solo: false, held: 1 })
  // Two days and five minutes after the planned time the wait is over. Company, as in the next
  // line, ends it at once, and a loop with a date never waits.
  expect(alone('2026-11-15T09:05')).toEqual({ picks: ['promise'], solo: false, held: 0 })
  expect(pick([promise, dueToday], `${TODAY}T09:05`).picks).toEqual(['deadline today', 'promise'])
  expect(pick([loopOf('today', { due: TODAY })], `${TODAY}T09:05`).picks).toEqual(['today'])
})
