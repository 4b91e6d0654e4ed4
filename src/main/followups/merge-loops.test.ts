import { expect, test } from 'vitest'
import type { FollowUpLoop, LoopCandidate } from './loop.ts'
import { mergeMined } from './merge-loops.ts'

const HOUR = 60 * 60 * 1000
const DAY = 24 * HOUR
const NOW = new Date('2026-11-10T12:00').getTime()

const source = (key: string, at = NOW) => ({ key, label: `from ${key}`, at })

function found(what: string, fields: Partial<LoopCandidate> = {}): LoopCandidate {
  return {
    what,
    kind: 'mine',
    who: [],
    origin: 'explicit',
    stakes: 2,
    confidence: 0.8,
    evidence: source('meeting:m1'),
    ...fields,
  }
}

/** The list of loops after one was found, with that loop at hand. */
function listWith(candidate: LoopCandidate, fields: Partial<FollowUpLoop> = {}) {
  const loops: FollowUpLoop[] = []
  mergeMined(loops, [candidate], NOW)
  return { loops, loop: Object.assign(loops[0]!, fields) }
}

test('a new matter becomes a loop with what is known of it and no more', () => {
  const candidate = found('Send Lena the pricing deck', {
    due: '2026-11-13',
    dueTime: '10:00',
    quote: 'on Friday at ten',
    sameAs: 'zzzzzzzz',
    source: 'meeting:m1',
    action: 0,
    links: { meetingId: 'm1', actionKey: 'k1' },
  })
  const loops: FollowUpLoop[] = []
  const { created } = mergeMined(loops, [candidate], NOW)
  expect(created).toEqual(loops)
  expect(loops).toStrictEqual([
    {
      id: expect.stringMatching(/^[a-z]{8}$/),
      what: 'Send Lena the pricing deck',
      kind: 'mine',
      due: '2026-11-13',
      dueSource: 'stated',
      dueTime: '10:00',
      origin: 'explicit',
      stakes: 2,
      confidence: 0.8,
      evidence: [source('meeting:m1')],
      status: 'open',
      createdAt: NOW,
      updatedAt: NOW,
      raises: [],
      links: { meetingId: 'm1', actionKey: 'k1' },
    },
  ])
})

test('what an older meeting said never takes the place of what was said since', () => {
  const what = 'Send Lena the pricing deck'
  const said = (due: string, at: number) => found(what, { due, evidence: source(`meeting:${at}`, at) })
  const { loops, loop } = listWith(said('2026-11-20', NOW))
  mergeMined(loops, [said('2026-11-13', NOW - DAY)], NOW + HOUR)
  expect(loop).toMatchObject({ due: '2026-11-20', evidence: [{ at: NOW }, { at: NOW - DAY }] })
  mergeMined(loops, [said('2026-11-27', NOW + DAY)], NOW + DAY)
  expect(loops).toMatchObject([{ due: '2026-11-27' }])
})

test('more word of an open matter goes into its loop, and the same source counts once', () => {
  const { loops, loop } = listWith(found('Send Lena the revised pricing deck', { origin: 'inferred' }))
  const news = found('Revised pricing deck for Lena', {
    who: ['Lena'],
    due: '2026-11-13',
    stakes: 3,
    confidence: 0.6,
    evidence: source('day:2026-11-10'),
  })
  expect(mergeMined(loops, [news], NOW + HOUR)).toEqual({ created: [], updated: [loop], skipped: 0 })
  expect(loop).toMatchObject({
    who: ['Lena'],
    due: '2026-11-13',
    stakes: 3,
    confidence: 0.8,
    origin: 'explicit',
  })
  const after = structuredClone(loops)
  mergeMined(loops, [news], NOW + DAY)
  expect(loops).toEqual(after)
  expect(loop.evidence.map(({ key }) => key)).toEqual(['meeting:m1', 'day:2026-11-10'])
  expect(loop.updatedAt).toBe(NOW + HOUR)
})

test('a candidate that names its loop finds it in any words', () => {
  const links = { meetingId: 'm1', actionKey: 'k1' }
  const { loops, loop } = listWith(found('Send Lena the pricing deck', { links }))
  const named = [
    found('把报价单发给莉娜', { sameAs: loop.id }),
    found('Prepare numbers', { links }),
    found('Prepare numbers', { links: { meetingId: 'm2', actionKey: 'k1' } }),
  ]
  expect(mergeMined(loops, named, NOW)).toMatchObject({
    updated: [loop, loop],
    created: [loops[1]],
  })
})

test('two to-dos, or two action items of a meeting, stay two matters', () => {
  const item = (actionKey: string, meetingId = 'm1') => ({ links: { meetingId, actionKey } })
  const loops: FollowUpLoop[] = []
  mergeMined(
    loops,
    [
      found('Fix the login bug', item('k1')),
      found('Fix the export bug', item('k2')),
      found('Fix the login bug', item('k3', 'm2')),
      found('提交第三季度税表', { links: { todoId: 't1' } }),
      found('提交第四季度税表', { links: { todoId: 't2' } }),
    ],
    NOW,
  )
  expect(loops.map(({ what }) => what)).toEqual([
    'Fix the login bug',
    'Fix the export bug',
    '提交第三季度税表',
    '提交第四季度税表',
  ])
})

test('what stands in two lines of a text is two matters, and once in one', () => {
  const texts = [
    'Tom fixes the login bug',
    'Tom fixes the export bug',
    '王总提交第三季度税表',
    '王总提交第四季度税表',
  ]
  const candidates = texts.map((what, action) => found(what, { kind: 'waiting', action }))
  const loops: FollowUpLoop[] = []
  mergeMined(loops, [...candidates, found('The login bug that Tom fixes')], NOW)
  expect(loops.map(({ what }) => what)).toEqual(texts)
})

test('two lines of a text stay two matters when one of them is known from before', () => {
  const { loops, loop } = listWith(found('Tom fixes the login bug', { kind: 'waiting' }))
  const evidence = source('meeting:m2')
  const lines = ['Tom fixes the login bug', 'Tom fixes the export bug']
  const { updated, created } = mergeMined(
    loops,
    lines.map((what, action) => found(what, { kind: 'waiting', action, evidence })),
    NOW,
  )
  expect([updated, created.length]).toEqual([[loop], 1])
})

test('of many sources, a loop keeps the first and the newest', () => {
  const { loops, loop } = listWith(found('Renew the lease', { evidence: source('todo:t1') }))
  const later = ['a', 'b', 'c', 'd', 'e'].map((key) => found('Renew the lease', { evidence: source(key) }))
  mergeMined(loops, later, NOW)
  expect(loop.evidence.map(({ key }) => key)).toEqual(['todo:t1', 'c', 'd', 'e'])
})

test('a loop that gets an action item is linked to the meeting of that item', () => {
  const { loops, loop } = listWith(found('Lena sends the contract', { links: { meetingId: 'm1' } }))
  const others = [
    { todoId: 't1' },
    { meetingId: 'm2', actionKey: 'k2' },
    { meetingId: 'm3', actionKey: 'k3' },
  ]
  mergeMined(
    loops,
    others.map((links) => found('Lena sends the contract', { links })),
    NOW,
  )
  expect(loop.links).toEqual({ meetingId: 'm2', actionKey: 'k2', todoId: 't1' })
})

const stated = { due: '2026-11-13', dueTime: '10:00', dueSource: 'stated' } as const
const guessed = { due: '2026-11-20', dueSource: 'inferred' } as const

test.each([
  ['a guess leaves a stated date', stated, guessed, stated],
  ['a stated date replaces a guess', guessed, stated, stated],
  ['a stated date replaces another, with its time', stated, { due: '2026-11-16' }, { due: '2026-11-16' }],
  ['the same day without a time leaves the time', stated, { due: '2026-11-13' }, stated],
  ['who states a guessed date makes it stated', guessed, { due: '2026-11-20' }, { due: '2026-11-20' }],
  ['no date leaves the date', guessed, {}, guessed],
] as const)('%s', (_, before, news, after) => {
  const { loops, loop } = listWith(found('Renew the lease', before))
  mergeMined(loops, [found('Renew the lease', { ...news, evidence: source('meeting:m2') })], NOW)
  const { due, dueTime, dueSource } = loop
  expect({ due, dueTime, dueSource }).toEqual({ dueTime: undefined, dueSource: 'stated', ...after })
})

const closedAt = NOW
test.each([
  ['done, read again in the evening', 'done', 'meeting:m1', 0.3, 0.2, false],
  ['done, older word of it', 'done', 'meeting:m2', 1, -1, false],
  ['done, word of it the next day', 'done', 'meeting:m2', 1, 1, true],
  ['done, two days ago', 'done', 'meeting:m1', 2, -1, true],
  ['dropped, word of it a week later', 'dropped', 'meeting:m2', 7, 7, false],
  ['dropped, a month ago', 'dropped', 'meeting:m2', 30, 30, true],
  ['done, asked for again in the chat', 'done', 'chat:2026-11-10', 0.2, 0.1, true],
  ['done, asked for before in the chat', 'done', 'chat:2026-11-10', 0.2, -0.1, false],
  ['dropped, asked for again in the chat', 'dropped', 'chat:2026-11-10', 0.2, 0.1, false],
  ['parked, read again', 'parked', 'meeting:m1', 7, -1, false],
  ['parked, word of it a week later', 'parked', 'meeting:m2', 7, 7, true],
] as const)('a closed matter (%s)', (_, status, key, days, saidAfterDays, isNew) => {
  const heard = key === 'meeting:m2' ? 'meeting:m1' : key
  const { loops, loop } = listWith(found('Renew the lease', { evidence: source(heard) }), {
    status,
    closedAt,
  })
  const before = structuredClone(loop)
  const again = found('Renew the lease', { evidence: source(key, closedAt + saidAfterDays * DAY) })
  const { created, skipped } = mergeMined(loops, [again], closedAt + days * DAY)
  expect([created.length, skipped]).toEqual(isNew ? [1, 0] : [0, 1])
  expect(loop).toEqual(before)
})

test('mail is told apart by its thread, and a new message after the answer is news', () => {
  const mail = (what: string, thread: string, at = NOW) =>
    found(what, { evidence: source(`mail:${thread}`, at) })
  const { loops, loop } = listWith(mail('Reply to Lena about the offer', 'a'))
  const merge = (candidate: LoopCandidate) => mergeMined(loops, [candidate], NOW + DAY, { byEvidence: true })

  expect(merge(mail('Reply to Lena about the offer', 'b')).created).toHaveLength(1)
  expect(merge(mail('Confirm Tuesday', 'a')).updated).toEqual([loop])
  Object.assign(loop, { status: 'done', closedAt: NOW + HOUR })
  expect(merge(mail('Confirm Tuesday', 'a')).skipped).toBe(1)
  expect(merge(mail('Confirm Tuesday', 'a', NOW + 2 * HOUR)).created).toHaveLength(1)
})
