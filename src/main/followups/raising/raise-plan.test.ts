/*
 * Checks when planRaise plans the next reminder of a loop, in which slot and with which reason,
 * and when reasonToPark gives a loop up. Some tests ask for a single plan at a given moment, while
 * remindersOf plays through the whole life of a loop by moving a clock and recording each reminder
 * as ignored. Plans are compared as short strings made by brief. The time zone is fixed before the
 * first date is made, since the expected hours cross a clock change.
 */
import { describe, expect, test } from 'vitest'
import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { openLoop, planAt } from '../../../testing/open-loop.ts'
import type { FollowUpLoop, RaiseRow } from '../loop.ts'
import type { RaisePlan } from './assess-loop.ts'
import { reasonToPark } from './parking.ts'
import type { PlanContext, PlanEvent } from './plan-context.ts'
import { planRaise } from './raise-plan.ts'

// In New York, the clocks go back on 1 November 2026.
process.env.TZ = 'America/New_York'

const at = (local: string) => new Date(local).getTime()

/** Returns the local time in the form "2026-11-10 09:00". */
function localTime(moment: number): string {
  // Printing local time makes a shift of one hour visible when a plan crosses the end of summer
  // time.
  return `${dayOf(moment)} ${timeOfDay(new Date(moment))}`
}

/**
 * The day is cut from the first ten characters, so the time has to be written as
 * "2026-11-06T09:00". Fields come last and can replace any of the defaults.
 */
const raised = (when: string, slot = 'first', fields: Partial<RaiseRow> = {}): RaiseRow => ({
  at: at(when),
  day: when.slice(0, 10),
  slot,
  channel: 'note',
  ...fields,
})

/**
 * A missing plan stays null, so tables can expect null directly. The reason is left out and has
 * tests of its own.
 */
const brief = (plan: RaisePlan | null) =>
  plan && `${localTime(plan.at)} ${plan.slot}${plan.solo ? ' solo' : ''}${plan.lastCall ? ' last' : ''}`

/** Returns all reminders of a loop to which the user never reacts, but at most seven. */
function remindersOf(loop: FollowUpLoop, fields: Partial<PlanContext> = {}): string[] {
  const said: string[] = []
  let now = loop.createdAt
  // The limit is needed for loops that never end, whose plans would otherwise keep coming.
  while (said.length < 7) {
    // The fields must not contain a time of their own, since it would replace the moving clock.
    const plan = planRaise(loop, { now, events: [], mode: 'live', ...fields })
    if (!plan) break
    // The clock jumps to the planned moment and the loop is planned again there, because the plan
    // may look different once that moment has come.
    if (plan.at > now) {
      now = plan.at
      continue
    }
    said.push(`${localTime(now)} ${plan.slot}${plan.lastCall ? ' last' : ''}`)
    // This changes the loop that was passed in. Without the new row, planning would see no ignored
    // day and return the same reminder again.
    loop.raises.push({ at: now, day: dayOf(now), slot: plan.slot, channel: 'note' })
  }
  return said
}

describe('the reminders when the user never reacts to', () => {
  // In the first row, one day passes until the first reminder, four after one ignored day and ten
  // after two; then nothing follows. These are calendar days, so it stays nine o'clock although
  // one of them has 25 hours. Reminders of a date count as ignored days too: after those of 10 and
  // 11 November, the last call comes ten days later, on the 21st.
  test.each<[string, FollowUpLoop, string[]]>([
    [
      'a loop without a date, across the end of summer time',
      openLoop('2026-10-29T15:00'),
      ['2026-10-30 09:00 first', '2026-11-03 09:00 quiet:1', '2026-11-13 09:00 last-call last'],
    ],
    [
      'a loop without a date, across the end of the year',
      openLoop('2026-12-30T15:00'),
      ['2026-12-31 09:00 first', '2027-01-04 09:00 quiet:1', '2027-01-14 09:00 last-call last'],
    ],
    [
      'a loop that waits for somebody, without a date',
      openLoop('2026-11-05T17:00', { kind: 'waiting' }),
      ['2026-11-08 09:00 first', '2026-11-12 09:00 quiet:1', '2026-11-22 09:00 last-call last'],
    ],
    [
      'an ordinary promise of the user for a Tuesday',
      openLoop('2026-11-06T12:00', { due: '2026-11-10' }),
      [
        '2026-11-10 09:00 due:2026-11-10',
        '2026-11-11 09:00 overdue:2026-11-10',
        '2026-11-21 09:00 last-call last',
      ],
    ],
    [
      'a deadline on a Monday',
      openLoop('2026-11-04T12:00', { kind: 'deadline', due: '2026-11-09' }),
      [
        '2026-11-06 09:00 ahead:2026-11-09',
        '2026-11-09 09:00 due:2026-11-09',
        '2026-11-10 09:00 overdue:2026-11-09 last',
      ],
    ],
    [
      'a promise of somebody else with a date',
      openLoop('2026-12-29T12:00', { kind: 'waiting', due: '2026-12-31' }),
      ['2027-01-01 09:00 promised:2026-12-31', '2027-01-05 09:00 quiet:1', '2027-01-15 09:00 last-call last'],
    ],
    [
      'a loop whose date had passed when it was found',
      openLoop('2026-11-05T12:00', { due: '2026-10-30' }),
      ['2026-11-06 09:00 overdue:2026-10-30', '2026-11-10 09:00 quiet:1', '2026-11-20 09:00 last-call last'],
    ],
    [
      'a loop that is due at midnight',
      openLoop('2026-11-05T12:00', { due: '2026-11-12', dueTime: '00:00' }),
      [
        '2026-11-11 23:15 due:2026-11-12',
        '2026-11-13 09:00 overdue:2026-11-12',
        '2026-11-23 09:00 last-call last',
      ],
    ],
    [
      'a loop that nobody asked for and that is fairly important',
      openLoop('2026-11-05T12:00', { origin: 'inferred', confidence: 0.7 }),
      ['2026-11-06 09:00 first'],
    ],
    [
      'a loop that nobody asked for and that is not important',
      openLoop('2026-11-05T12:00', { origin: 'inferred', stakes: 1 }),
      [],
    ],
    ['a parked loop', openLoop('2026-11-05T12:00', { status: 'parked' }), []],
  ])('%s', (_, loop, said) => {
    // Each row needs a loop of its own, since the simulation adds reminders to it.
    expect(remindersOf(loop)).toEqual(said)
  })

  test('a matter that never ends', () => {
    const loop = openLoop('2026-11-05T12:00', { what: 'Give mother her pills' })
    const said = remindersOf(loop)
    // The first two reminders are the same as for other loops and are skipped. From then on the
    // gap stays at ten days, the last entry of its list, and neither the last call nor the stop
    // applies.
    expect(said.slice(2)).toEqual([
      '2026-11-20 09:00 quiet:2',
      '2026-11-30 09:00 quiet:3',
      '2026-12-10 09:00 quiet:4',
      '2026-12-20 09:00 quiet:5',
      '2026-12-30 09:00 quiet:6',
    ])
    // Eleven months of silence don't matter here, because endless loops are ruled out before the
    // idle days are counted.
    expect(reasonToPark(loop, planAt('2027-12-01T09:00'))).toBeNull()
  })
})

/**
 * Fields are spread after the date, so they can also replace it.
 */
const dated = (due: string, fields: Partial<FollowUpLoop> = {}) =>
  openLoop('2026-11-05T12:00', { due, ...fields })

// Each row gives a loop, the current time and the expected plan. The lead of 45 minutes decides
// whether a time of day stands alone: for 09:30 it leads to 08:45, before the note at nine, so the
// reminder is solo, while for 09:45 it leads to exactly nine and the reminder joins the note. A
// loop found at 08:50 on its day is raised at 09:20, not ten minutes after it was found.
test.each<[string, FollowUpLoop, string, string | null]>([
  [
    'found on the afternoon of the day it is due',
    openLoop('2026-11-10T15:00', { due: '2026-11-10' }),
    '2026-11-10T15:05',
    '2026-11-11 09:00 overdue:2026-11-10',
  ],
  [
    'found just before nine on the day it is due',
    openLoop('2026-11-10T08:50', { due: '2026-11-10' }),
    '2026-11-10T08:51',
    '2026-11-10 09:20 due:2026-11-10',
  ],
  [
    'very important',
    dated('2026-11-10', { stakes: 3 }),
    '2026-11-06T12:00',
    '2026-11-09 09:00 ahead:2026-11-10',
  ],
  [
    'something to prepare',
    dated('2026-11-10', { kind: 'prep', stakes: 1 }),
    '2026-11-06T12:00',
    '2026-11-09 09:00 ahead:2026-11-10',
  ],
  [
    'due at half past nine',
    dated('2026-11-10', { dueTime: '09:30' }),
    '2026-11-10T08:00',
    '2026-11-10 08:45 due:2026-11-10 solo',
  ],
  [
    'promised in the morning for the same afternoon',
    openLoop('2026-11-10T11:00', { due: '2026-11-10', dueTime: '17:00' }),
    '2026-11-10T11:10',
    '2026-11-10 16:15 due:2026-11-10 solo',
  ],
  [
    'due in the afternoon and had no room in the note of the day',
    dated('2026-11-10', { dueTime: '16:00' }),
    '2026-11-10T15:20',
    '2026-11-10 15:15 due:2026-11-10 solo',
  ],
  [
    'due at the weekend, when the computer may be shut',
    dated('2026-11-14'),
    '2026-11-12T12:00',
    '2026-11-13 09:00 ahead:2026-11-14',
  ],
  [
    'due at a quarter to ten',
    dated('2026-11-10', { dueTime: '09:45' }),
    '2026-11-10T08:00',
    '2026-11-10 09:00 due:2026-11-10',
  ],
  [
    'already overdue, in the night after the date',
    dated('2026-11-10'),
    '2026-11-11T00:10',
    '2026-11-11 09:00 overdue:2026-11-10',
  ],
  [
    'very important, but without a reminder on the day before',
    dated('2026-11-10', { stakes: 3 }),
    '2026-11-10T08:00',
    '2026-11-10 09:00 due:2026-11-10',
  ],
  [
    'mentioned by the user on the day it was due',
    dated('2026-11-10', {
      stakes: 3,
      raises: [raised('2026-11-09T09:00', 'ahead:2026-11-10'), raised('2026-11-10T09:00', 'due:2026-11-10')],
      touchedAt: at('2026-11-10T10:00'),
    }),
    '2026-11-11T10:00',
    '2026-11-11 09:00 overdue:2026-11-10',
  ],
])('the next reminder of a loop with a date that is %s', (_, loop, now, plan) => {
  // A plan may lie in the past: at 15:20 the expected time is still 15:15. Whether it is due is
  // decided elsewhere, by comparing it with the clock.
  expect(brief(planRaise(loop, planAt(now)))).toBe(plan)
})

test('several reminders on one day count as one, and a reaction of the user resets the count', () => {
  const raises = [raised('2026-11-06T09:00'), raised('2026-11-06T15:00', 'mention', { channel: 'mention' })]
  const loop = openLoop('2026-11-05T12:00', { raises })
  // Two reminders on 6 November make one ignored day, hence four days until the 10th. Counted
  // separately, they would already lead to the last call.
  expect(brief(planRaise(loop, planAt('2026-11-06T16:00')))).toBe('2026-11-10 09:00 quiet:1')
  loop.touchedAt = at('2026-11-07T10:00')
  const plan = planRaise(loop, planAt('2026-11-07T16:00'))
  // The reaction on the 7th starts a new count with a gap of three days, which happens to end on
  // the 10th as well. Only the slot shows that the count was reset.
  expect(brief(plan)).toBe('2026-11-10 09:00 quiet:0')
  expect(plan?.why).toBe('still open; the user last touched it on Nov 7 (Saturday)')
})

test('reminders from shadow mode do not count in live mode', () => {
  const raises = [
    raised('2026-11-06T09:00', 'first', { shadow: true }),
    raised('2026-11-10T09:00', 'quiet:1', { shadow: true }),
  ]
  const loop = openLoop('2026-11-05T12:00', { raises })
  const plan = (mode: PlanContext['mode']) => brief(planRaise(loop, planAt('2026-11-10T12:00', { mode })))
  // In shadow mode both rows count, so the last call follows ten days after the second. In live
  // mode the loop looks as if it had never been raised, and its first reminder is overdue since
  // the 6th.
  expect([plan('shadow'), plan('live'), plan('off')]).toEqual([
    '2026-11-20 09:00 last-call last',
    '2026-11-06 09:00 first',
    null,
  ])
})

test('a postponed loop comes back at the time that the user was told, even if it is not important', () => {
  const snoozedUntil = at('2026-11-07T09:00')
  const loop = openLoop('2026-11-05T12:00', {
    origin: 'inferred',
    stakes: 1,
    snoozedUntil,
    due: '2026-11-06',
  })
  // The slot contains the moment itself, so postponing the loop to another time gives a new slot
  // that doesn't count as raised yet.
  const later = `2026-11-07 09:00 later:${snoozedUntil}`
  expect(brief(planRaise(loop, planAt('2026-11-06T19:00')))).toBe(later)
  // Five minutes late, the plan is unchanged: it stays until a reminder with this slot is
  // recorded.
  expect(brief(planRaise(loop, planAt('2026-11-07T09:05')))).toBe(later)
  loop.raises.push(raised('2026-11-07T09:05', `later:${snoozedUntil}`))
  // Once the promised reminder was given, the usual rules apply again, and this loop is too
  // unimportant for them.
  expect(planRaise(loop, planAt('2026-11-07T09:10'))).toBeNull()
})

// The user put the loop off at 09:10 on the 6th until nine on the 7th. A fixed time pulls the
// reminder forward only if its notice comes before that: 08:30 leads to 07:45, but noon would lead
// to 11:15, so nine o'clock stays. What was due at nine had already passed when the user postponed
// it, so it doesn't count either.
test.each([
  ['tomorrow at half past eight', '2026-11-07', '08:30', '2026-11-07 07:45', true],
  ['today at four', '2026-11-06', '16:00', '2026-11-06 15:15', true],
  ['tomorrow at noon', '2026-11-07', '12:00', '2026-11-07 09:00', false],
  ['today at nine, which the user knew', '2026-11-06', '09:00', '2026-11-07 09:00', false],
])('what is due %s and was put off until "tomorrow" comes back in time', (_, due, dueTime, time, isSolo) => {
  const snoozedUntil = at('2026-11-07T09:00')
  const loop = openLoop('2026-11-05T12:00', { due, dueTime, snoozedUntil, touchedAt: at('2026-11-06T09:10') })
  const plan = planRaise(loop, planAt('2026-11-06T09:20'))!
  expect(brief(plan)).toBe(`${time} later:${snoozedUntil}${isSolo ? ' solo' : ''}`)
  // The reminder is recorded at its planned moment, not at the time of planning, as if it had been
  // sent on time.
  loop.raises.push({ ...raised('2026-11-06T09:20', plan.slot), at: plan.at })
  expect(brief(planRaise(loop, planAt('2026-11-07T09:05')))).not.toContain('later:')
})

test('the reason for a reminder is true on the day on which it is read', () => {
  // The empty date is only a placeholder, since each case passes its own.
  const why = (fields: Partial<FollowUpLoop>, now: string) => planRaise(dated('', fields), planAt(now))!.why
  const deadline = { kind: 'deadline' } as const
  // The 13th is a Friday, so Saturday and Monday are both announced on it, in different words. The
  // last two cases differ only in the current time, five minutes after the due time instead of
  // before it.
  expect([
    why({ ...deadline, due: '2026-11-14' }, '2026-11-13T09:05'),
    why({ ...deadline, due: '2026-11-16' }, '2026-11-13T09:05'),
    why({ due: '2026-11-10', dueTime: '10:00' }, '2026-11-10T09:05'),
    why({ due: '2026-11-10', dueTime: '10:00' }, '2026-11-10T10:05'),
  ]).toEqual([
    'due Nov 14 (Saturday) — before the next working day',
    'due Nov 16 (Monday) — the next working day',
    'due today at 10:00',
    'was due today at 10:00',
  ])
})

describe('when the user meets somebody today, a loop with that person', () => {
  const NOW = '2026-11-10T08:00'
  // Without an end, a meeting never counts as time in which the user is busy, so it can't move a
  // reminder forward.
  const meeting = (time: string, title: string, attendees: string[] = []): PlanEvent => ({
    key: `e${time}`,
    title,
    start: at(`2026-11-10T${time}`),
    attendees,
  })
  const plan = (fields: Partial<FollowUpLoop>, events: PlanEvent[], now = NOW) =>
    planRaise(openLoop('2026-11-05T12:00', { who: ['Lena'], ...fields }), planAt(now, { events }))
  // The line break in the title checks that the reason is written in one line.
  const withLena = [meeting('14:00', 'Weekly\nsync', ['Lena Park <lena@example.com>'])]

  test('comes up in the morning, or right before the meeting if there is something to prepare', () => {
    const word = plan({}, withLena)
    // The notice for 14:00 would be 13:15, so the morning comes first. For a meeting at 09:15 the
    // notice at 08:30 is earlier than nine and wins. Something to prepare always takes the notice.
    expect(brief(word)).toBe('2026-11-10 09:00 event:e14:00')
    // The name is the one in the loop, "Lena", not the full name of the attendee.
    expect(word?.why).toBe('the user meets Lena today at 14:00 ("Weekly sync")')
    expect(brief(plan({}, [meeting('09:15', 'Lena')]))).toBe('2026-11-10 08:30 event:e09:15')
    expect(brief(plan({ kind: 'prep' }, withLena))).toBe('2026-11-10 13:15 event:e14:00 solo')
  })

  // The expected plan shows what takes the place of the meeting. After a reminder at 07:30 today,
  // the next comes four days later. In the last two rows the meeting would give 09:00 and 13:15,
  // but the loop's own date asks for 08:45 and 09:00.
  test.each<[string, Partial<FollowUpLoop>, string]>([
    ['it came up earlier today', { raises: [raised('2026-11-10T07:30')] }, '2026-11-14 09:00 quiet:1'],
    ['the meeting is about to begin', {}, '2026-11-06 09:00 first'],
    [
      'it is only fairly important and came up before another meeting',
      { origin: 'inferred', due: '2026-11-20', raises: [raised('2026-11-06T09:00', 'event:x')] },
      '2026-11-20 09:00 due:2026-11-20',
    ],
    [
      'it is due long before the meeting',
      { due: '2026-11-10', dueTime: '09:30' },
      '2026-11-10 08:45 due:2026-11-10 solo',
    ],
    [
      'it has to be prepared long before the meeting',
      { kind: 'prep', due: '2026-11-10', dueTime: '10:00' },
      '2026-11-10 09:00 due:2026-11-10',
    ],
  ])('does not come up because of the meeting when %s', (name, fields, expected) => {
    // The clock depends on the name of the row, so renaming that row breaks its case. At 13:55 the
    // meeting is exactly five minutes away, which is already too soon because it has to begin
    // later than that.
    const now = name === 'the meeting is about to begin' ? '2026-11-10T13:55' : NOW
    expect(brief(plan(fields, withLena, now))).toBe(expected)
  })

  test('comes up again before the meeting when it was to be prepared by an earlier time', () => {
    const fields = {
      kind: 'prep',
      due: '2026-11-10',
      dueTime: '10:00',
      raises: [raised('2026-11-10T09:00')],
    } as const
    // For something to prepare, an earlier reminder on the same day doesn't block the meeting;
    // only one with the same slot would. The array is copied because "as const" makes it
    // read-only.
    expect(brief(plan({ ...fields, raises: [...fields.raises] }, withLena, '2026-11-10T09:10'))).toBe(
      '2026-11-10 13:15 event:e14:00 solo',
    )
  })

  // Latin names are compared as whole words, so "Al" isn't found in "Alvarez", and the order of
  // the parts doesn't matter, but both must be there. Chinese text has no spaces between words, so
  // there the name may stand anywhere inside a longer run. A name without letters has no parts and
  // matches nobody; without that check it would match each event.
  test.each([
    ['Al', 'Sync', 'Tom Alvarez <tom@example.com>', false],
    ['Al', 'Sync with Al', '', true],
    ['Lena Park', 'Sync', 'Park, Lena', true],
    ['Lena Park', 'Sync', 'Lena Moss', false],
    ['Zoë', 'Zoë / Tom', '', true],
    ['王总', '和王总对报价', '', true],
    ['王总', '和李总对报价', '', false],
    ['…', 'Sync …', '', false],
  ])('"%s" is recognised in the event "%s" with the attendee "%s": %s', (name, title, attendee, isThere) => {
    // Without a match the loop still gets a plan in another slot, so the result is false rather
    // than undefined.
    expect(plan({ who: [name] }, [meeting('14:00', title, [attendee])])?.slot.startsWith('event:')).toBe(
      isThere,
    )
  })
})

// The usual time for four o'clock is 15:15. A meeting from 15:00 moves it to 14:55, and if that
// falls into the meeting from 14:30, on to 14:25. A meeting since nine would move it to 08:55,
// more than two hours ahead, so the usual time is kept despite the meeting.
test.each([
  ['in a meeting at the usual time', ['15:00-15:50'], '14:55'],
  ['in one meeting after the other', ['14:30-15:00', '15:00-15:50'], '14:25'],
  ['in meetings all day', ['09:00-15:50'], '15:15'],
])('who is %s is reminded of what is due at four at another time', (_, meetings, time) => {
  const events = meetings.map((span) => {
    const [start, end] = span.split('-').map((clock) => at(`2026-11-10T${clock}`)) as [number, number]
    return { key: span, title: 'Sync', start, end, attendees: [] }
  })
  const loop = openLoop('2026-11-10T10:00', { due: '2026-11-10', dueTime: '16:00' })
  const plan = planRaise(loop, planAt('2026-11-10T11:00', { events }))
  expect(brief(plan)).toBe(`2026-11-10 ${time} due:2026-11-10 solo`)
})

describe('whether a loop is parked', () => {
  // Reminders on three different days without a reaction, which is as many as an important loop
  // gets before planning stops.
  const ignored = [
    raised('2026-11-06T09:00'),
    raised('2026-11-10T09:00', 'quiet:1'),
    raised('2026-11-20T09:00', 'last-call'),
  ]

  // The limits are exclusive and depend on the grade: more than 7 days after the last call, 14
  // after a single reminder and 21 for a loop that was never raised. The reminder of the 6th is 16
  // days old on the 22nd, so that loop is parked. A date or a postponement still to come keeps a
  // loop open however long it was ignored.
  test.each<[string, Partial<FollowUpLoop>, string, string | null]>([
    ['three days after the last call', { raises: ignored }, '2026-11-23T09:00', null],
    [
      'eight days after the last call',
      { raises: ignored },
      '2026-11-28T10:00',
      'no response after the last call',
    ],
    ['when its date is still to come', { raises: ignored, due: '2026-12-20' }, '2026-11-28T10:00', null],
    [
      'a week after its only reminder',
      { origin: 'inferred', confidence: 0.7, raises: ignored.slice(0, 1) },
      '2026-11-13T09:00',
      null,
    ],
    [
      'two weeks after its only reminder',
      { origin: 'inferred', confidence: 0.7, raises: ignored.slice(0, 1) },
      '2026-11-22T09:00',
      'raised once, no response',
    ],
    [
      'after two weeks, when it is too unimportant for reminders',
      { origin: 'inferred', stakes: 1 },
      '2026-11-20T09:00',
      null,
    ],
    [
      'after four weeks, when it is too unimportant for reminders',
      { origin: 'inferred', stakes: 1 },
      '2026-12-03T09:00',
      'never important enough to raise',
    ],
    [
      'when the user has postponed it',
      { origin: 'inferred', stakes: 1, snoozedUntil: at('2026-12-24T09:00') },
      '2026-12-03T09:00',
      null,
    ],
    ['when it is done', { status: 'done', raises: ignored }, '2026-12-03T09:00', null],
  ])('%s', (_, fields, now, reason) => {
    expect(reasonToPark(openLoop('2026-11-05T12:00', fields), planAt(now))).toBe(reason)
  })
})

// One dismissal lowers a loop with stakes 3 from "full" to "once", but even fifty don't silence
// it. With stakes 2 and less confidence it begins at "once" and drops to "passive".
test.each([
  [3, 0.7, 0, 'full'],
  [3, 0.7, 1, 'once'],
  [2, 0.6, 0, 'once'],
  [2, 0.6, 2, 'passive'],
  [3, 0.7, 3, 'once'],
  [3, 0.7, 50, 'once'],
] as const)(
  'a loop with stakes %i and confidence %f, after %i dismissals of its kind, has the grade %s',
  (stakes, confidence, drops, grade) => {
    const loop = openLoop('2026-11-05T12:00', { origin: 'inferred', stakes, confidence })
    // The grade isn't read directly but told from the number of reminders: three, one or none. The
    // dismissals count because they are filed under the kind that the loop has by default.
    const said = remindersOf(loop, { drops: { mine: drops } }).length
    expect(said).toBe({ full: 3, once: 1, passive: 0 }[grade])
  },
)
