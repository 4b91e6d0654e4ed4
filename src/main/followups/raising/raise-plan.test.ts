import { describe, expect, test } from 'vitest'
import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { openLoop, planAt } from '../../../testing/open-loop.ts'
import type { FollowUpLoop, RaiseRow } from '../loop.ts'
import { parkReason } from './parking.ts'
import type { PlanContext, PlanEvent } from './plan-context.ts'
import { planRaise } from './raise-plan.ts'
import type { RaisePlan } from './standing.ts'

// The clocks there go back on November 1st, 2026.
process.env.TZ = 'America/New_York'

const at = (local: string) => new Date(local).getTime()

/** "2026-11-10 09:00", as the clock on the wall shows it. */
function wall(moment: number): string {
  return `${dayOf(moment)} ${timeOfDay(new Date(moment))}`
}

const raised = (when: string, slot = 'first', fields: Partial<RaiseRow> = {}): RaiseRow => ({
  at: at(when),
  day: when.slice(0, 10),
  slot,
  channel: 'note',
  ...fields,
})

const brief = (plan: RaisePlan | null) =>
  plan && `${wall(plan.at)} ${plan.slot}${plan.solo ? ' solo' : ''}${plan.lastCall ? ' last' : ''}`

/** All that is said of a loop which nobody answers. */
function course(loop: FollowUpLoop, fields: Partial<PlanContext> = {}): string[] {
  const said: string[] = []
  let now = loop.createdAt
  while (said.length < 7) {
    const plan = planRaise(loop, { now, events: [], mode: 'live', ...fields })
    if (!plan) break
    if (plan.at > now) {
      now = plan.at
      continue
    }
    said.push(`${wall(now)} ${plan.slot}${plan.lastCall ? ' last' : ''}`)
    loop.raises.push({ at: now, day: dayOf(now), slot: plan.slot, channel: 'note' })
  }
  return said
}

describe('a loop that nobody answers comes up', () => {
  test.each<[string, FollowUpLoop, string[]]>([
    [
      'without a date, across the end of summer time',
      openLoop('2026-10-29T15:00'),
      ['2026-10-30 09:00 first', '2026-11-03 09:00 quiet:1', '2026-11-13 09:00 last-call last'],
    ],
    [
      'without a date, across the end of the year',
      openLoop('2026-12-30T15:00'),
      ['2026-12-31 09:00 first', '2027-01-04 09:00 quiet:1', '2027-01-14 09:00 last-call last'],
    ],
    [
      'waiting for somebody, without a date',
      openLoop('2026-11-05T17:00', { kind: 'waiting' }),
      ['2026-11-08 09:00 first', '2026-11-12 09:00 quiet:1', '2026-11-22 09:00 last-call last'],
    ],
    [
      'an ordinary promise for Tuesday',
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
      'a promise of somebody else',
      openLoop('2026-12-29T12:00', { kind: 'waiting', due: '2026-12-31' }),
      ['2027-01-01 09:00 promised:2026-12-31', '2027-01-05 09:00 quiet:1', '2027-01-15 09:00 last-call last'],
    ],
    [
      'what was due before it was found',
      openLoop('2026-11-05T12:00', { due: '2026-10-30' }),
      ['2026-11-06 09:00 overdue:2026-10-30', '2026-11-10 09:00 quiet:1', '2026-11-20 09:00 last-call last'],
    ],
    [
      'what is due at midnight, on the evening before',
      openLoop('2026-11-05T12:00', { due: '2026-11-12', dueTime: '00:00' }),
      [
        '2026-11-11 23:15 due:2026-11-12',
        '2026-11-13 09:00 overdue:2026-11-12',
        '2026-11-23 09:00 last-call last',
      ],
    ],
    [
      'what nobody asked for, of some weight',
      openLoop('2026-11-05T12:00', { origin: 'inferred', confidence: 0.7 }),
      ['2026-11-06 09:00 first'],
    ],
    [
      'what nobody asked for, of little weight',
      openLoop('2026-11-05T12:00', { origin: 'inferred', stakes: 1 }),
      [],
    ],
    ['what was closed', openLoop('2026-11-05T12:00', { status: 'parked' }), []],
  ])('%s', (_, loop, said) => {
    expect(course(loop)).toEqual(said)
  })

  test('for ever, when it recurs for ever', () => {
    const loop = openLoop('2026-11-05T12:00', { what: 'Give mother her pills' })
    const said = course(loop)
    expect(said.slice(2)).toEqual([
      '2026-11-20 09:00 quiet:2',
      '2026-11-30 09:00 quiet:3',
      '2026-12-10 09:00 quiet:4',
      '2026-12-20 09:00 quiet:5',
      '2026-12-30 09:00 quiet:6',
    ])
    expect(parkReason(loop, planAt('2027-12-01T09:00'))).toBeNull()
  })
})

const dated = (due: string, fields: Partial<FollowUpLoop> = {}) =>
  openLoop('2026-11-05T12:00', { due, ...fields })

test.each<[string, FollowUpLoop, string, string | null]>([
  [
    'small, found the same day',
    openLoop('2026-11-10T15:00', { due: '2026-11-10' }),
    '2026-11-10T15:05',
    '2026-11-11 09:00 overdue:2026-11-10',
  ],
  [
    'found just before nine',
    openLoop('2026-11-10T08:50', { due: '2026-11-10' }),
    '2026-11-10T08:51',
    '2026-11-10 09:20 due:2026-11-10',
  ],
  [
    'of great weight',
    dated('2026-11-10', { stakes: 3 }),
    '2026-11-06T12:00',
    '2026-11-09 09:00 ahead:2026-11-10',
  ],
  [
    'to prepare',
    dated('2026-11-10', { kind: 'prep', stakes: 1 }),
    '2026-11-06T12:00',
    '2026-11-09 09:00 ahead:2026-11-10',
  ],
  [
    'at half past nine',
    dated('2026-11-10', { dueTime: '09:30' }),
    '2026-11-10T08:00',
    '2026-11-10 08:45 due:2026-11-10 solo',
  ],
  [
    'at a quarter to ten',
    dated('2026-11-10', { dueTime: '09:45' }),
    '2026-11-10T08:00',
    '2026-11-10 09:00 due:2026-11-10',
  ],
  [
    'missed, in the night after',
    dated('2026-11-10'),
    '2026-11-11T00:10',
    '2026-11-11 09:00 overdue:2026-11-10',
  ],
  [
    'announced too late, on the day',
    dated('2026-11-10', { stakes: 3 }),
    '2026-11-10T08:00',
    '2026-11-10 09:00 due:2026-11-10',
  ],
  [
    'touched on the day it was due',
    dated('2026-11-10', {
      stakes: 3,
      raises: [raised('2026-11-09T09:00', 'ahead:2026-11-10'), raised('2026-11-10T09:00', 'due:2026-11-10')],
      touchedAt: at('2026-11-10T10:00'),
    }),
    '2026-11-11T10:00',
    '2026-11-11 09:00 overdue:2026-11-10',
  ],
])('what is due and %s', (_, loop, now, plan) => {
  expect(brief(planRaise(loop, planAt(now)))).toBe(plan)
})

test('an answer starts the count anew, and one day counts once', () => {
  const raises = [raised('2026-11-06T09:00'), raised('2026-11-06T15:00', 'mention', { channel: 'mention' })]
  const loop = openLoop('2026-11-05T12:00', { raises })
  expect(brief(planRaise(loop, planAt('2026-11-06T16:00')))).toBe('2026-11-10 09:00 quiet:1')
  loop.touchedAt = at('2026-11-07T10:00')
  const plan = planRaise(loop, planAt('2026-11-07T16:00'))
  expect(brief(plan)).toBe('2026-11-10 09:00 quiet:0')
  expect(plan?.why).toBe('still open; the user last touched it on Nov 7 (Saturday)')
})

test('once Ombrel speaks, what it only would have said does not count', () => {
  const raises = [
    raised('2026-11-06T09:00', 'first', { shadow: true }),
    raised('2026-11-10T09:00', 'quiet:1', { shadow: true }),
  ]
  const loop = openLoop('2026-11-05T12:00', { raises })
  const plan = (mode: PlanContext['mode']) => brief(planRaise(loop, planAt('2026-11-10T12:00', { mode })))
  expect([plan('shadow'), plan('live'), plan('off')]).toEqual([
    '2026-11-20 09:00 last-call last',
    '2026-11-06 09:00 first',
    null,
  ])
})

test('what the user wants to hear of again comes back, whatever its weight', () => {
  const snoozedUntil = at('2026-11-07T09:00')
  const loop = openLoop('2026-11-05T12:00', {
    origin: 'inferred',
    stakes: 1,
    snoozedUntil,
    due: '2026-11-06',
  })
  const later = `2026-11-07 09:00 later:${snoozedUntil}`
  expect(brief(planRaise(loop, planAt('2026-11-06T19:00')))).toBe(later)
  expect(brief(planRaise(loop, planAt('2026-11-07T09:05')))).toBe(later)
  loop.raises.push(raised('2026-11-07T09:05', `later:${snoozedUntil}`))
  expect(planRaise(loop, planAt('2026-11-07T09:10'))).toBeNull()
})

describe('the user meets somebody today', () => {
  const NOW = '2026-11-10T08:00'
  const meeting = (time: string, title: string, attendees: string[] = []): PlanEvent => ({
    key: `e${time}`,
    title,
    start: at(`2026-11-10T${time}`),
    attendees,
  })
  const plan = (fields: Partial<FollowUpLoop>, events: PlanEvent[], now = NOW) =>
    planRaise(openLoop('2026-11-05T12:00', { who: ['Lena'], ...fields }), planAt(now, { events }))
  const withLena = [meeting('14:00', 'Weekly\nsync', ['Lena Park <lena@example.com>'])]

  test('in the morning, and what is to be prepared right before', () => {
    const word = plan({}, withLena)
    expect(brief(word)).toBe('2026-11-10 09:00 event:e14:00')
    expect(word?.why).toBe('the user meets Lena today at 14:00 ("Weekly sync")')
    expect(brief(plan({}, [meeting('09:15', 'Lena')]))).toBe('2026-11-10 08:30 event:e09:15')
    expect(brief(plan({ kind: 'prep' }, withLena))).toBe('2026-11-10 13:15 event:e14:00 solo')
  })

  test.each<[string, Partial<FollowUpLoop>, string]>([
    ['raised today', { raises: [raised('2026-11-10T07:30')] }, '2026-11-14 09:00 quiet:1'],
    ['about to begin', {}, '2026-11-06 09:00 first'],
    [
      'said before another meeting, of some weight',
      { origin: 'inferred', due: '2026-11-20', raises: [raised('2026-11-06T09:00', 'event:x')] },
      '2026-11-20 09:00 due:2026-11-20',
    ],
    ['due in the morning', { due: '2026-11-10', dueTime: '09:30' }, '2026-11-10 08:45 due:2026-11-10 solo'],
    [
      'to prepare by ten',
      { kind: 'prep', due: '2026-11-10', dueTime: '10:00' },
      '2026-11-10 09:00 due:2026-11-10',
    ],
  ])('but not when it is %s', (name, fields, expected) => {
    const now = name === 'about to begin' ? '2026-11-10T13:55' : NOW
    expect(brief(plan(fields, withLena, now))).toBe(expected)
  })

  test('what was to be prepared by ten comes up again before the meeting', () => {
    const fields = {
      kind: 'prep',
      due: '2026-11-10',
      dueTime: '10:00',
      raises: [raised('2026-11-10T09:00')],
    } as const
    expect(brief(plan({ ...fields, raises: [...fields.raises] }, withLena, '2026-11-10T09:10'))).toBe(
      '2026-11-10 13:15 event:e14:00 solo',
    )
  })

  test.each([
    ['Al', 'Sync', 'Tom Alvarez <tom@example.com>', false],
    ['Al', 'Sync with Al', '', true],
    ['Lena Park', 'Sync', 'Park, Lena', true],
    ['Lena Park', 'Sync', 'Lena Moss', false],
    ['Zoë', 'Zoë / Tom', '', true],
    ['王总', '和王总对报价', '', true],
    ['王总', '和李总对报价', '', false],
    ['…', 'Sync …', '', false],
  ])('%s takes part in %s (%s): %s', (name, title, attendee, isThere) => {
    expect(plan({ who: [name] }, [meeting('14:00', title, [attendee])])?.slot.startsWith('event:')).toBe(
      isThere,
    )
  })
})

describe('a loop is put aside', () => {
  const ignored = [
    raised('2026-11-06T09:00'),
    raised('2026-11-10T09:00', 'quiet:1'),
    raised('2026-11-20T09:00', 'last-call'),
  ]

  test.each<[string, Partial<FollowUpLoop>, string, string | null]>([
    ['three days after the last call', { raises: ignored }, '2026-11-23T09:00', null],
    [
      'eight days after the last call',
      { raises: ignored },
      '2026-11-28T10:00',
      'no response after the last call',
    ],
    ['with a date to come', { raises: ignored, due: '2026-12-20' }, '2026-11-28T10:00', null],
    [
      'a week after its only word',
      { origin: 'inferred', confidence: 0.7, raises: ignored.slice(0, 1) },
      '2026-11-13T09:00',
      null,
    ],
    [
      'two weeks after its only word',
      { origin: 'inferred', confidence: 0.7, raises: ignored.slice(0, 1) },
      '2026-11-22T09:00',
      'raised once, no response',
    ],
    ['too small, after two weeks', { origin: 'inferred', stakes: 1 }, '2026-11-20T09:00', null],
    [
      'too small, after four weeks',
      { origin: 'inferred', stakes: 1 },
      '2026-12-03T09:00',
      'never important enough to raise',
    ],
    [
      'snoozed',
      { origin: 'inferred', stakes: 1, snoozedUntil: at('2026-12-24T09:00') },
      '2026-12-03T09:00',
      null,
    ],
    ['done', { status: 'done', raises: ignored }, '2026-12-03T09:00', null],
  ])('%s', (_, fields, now, reason) => {
    expect(parkReason(openLoop('2026-11-05T12:00', fields), planAt(now))).toBe(reason)
  })
})

test.each([
  [3, 0.7, 0, 'full'],
  [3, 0.7, 1, 'once'],
  [2, 0.6, 0, 'once'],
  [2, 0.6, 2, 'passive'],
  [3, 0.7, 3, 'once'],
  [3, 0.7, 50, 'once'],
] as const)(
  'of stakes %i and confidence %f after %i dismissals, its schedule is %s',
  (stakes, confidence, drops, grade) => {
    const loop = openLoop('2026-11-05T12:00', { origin: 'inferred', stakes, confidence })
    const said = course(loop, { drops: { mine: drops } }).length
    expect(said).toBe({ full: 3, once: 1, passive: 0 }[grade])
  },
)
