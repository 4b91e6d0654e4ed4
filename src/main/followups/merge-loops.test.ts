/*
 * Checks how candidates are merged into a list of loops: when one joins an open loop, opens a new
 * one or is skipped because of a closed one. Candidates come from `found`, and `listWith` runs a
 * first merge to get a list with one loop. `mergeLoops` changes the list and its loops in place,
 * so a loop that a test holds shows what later merges did to it. The time is passed in as an
 * argument, so no clock has to be faked.
 */
import { expect, test } from 'vitest'
import { REFUSED } from './close-loop.ts'
import type { FollowUpLoop, LoopCandidate } from './loop.ts'
import { mergeLoops } from './merge-loops.ts'
import { saysJust } from './same-matter.ts'

const HOUR = 60 * 60 * 1000
const DAY = 24 * HOUR
const NOW = new Date('2026-11-10T12:00').getTime()

const source = (key: string, at = NOW) => ({ key, label: `from ${key}`, at })

/**
 * Unless `evidence` is given, every candidate comes from `meeting:m1` at `NOW`. A second one then
 * counts as the same source searched again, which adds no evidence and leaves `updatedAt` alone,
 * so tests about further mentions pass another source.
 */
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

/** Returns a list with the loop that was made of this candidate, and the loop itself. */
function listWith(candidate: LoopCandidate, fields: Partial<FollowUpLoop> = {}) {
  // `fields` are set after the merge, since `mergeLoops` itself makes only open loops. This is how
  // a test gets a closed one.
  const loops: FollowUpLoop[] = []
  mergeLoops(loops, [candidate], NOW)
  return { loops, loop: Object.assign(loops[0]!, fields) }
}

test('a new matter becomes a loop, without the fields that only served to find it', () => {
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
  const { created } = mergeLoops(loops, [candidate], NOW)
  expect(created).toEqual(loops)
  // `toStrictEqual` also fails on keys that are undefined, so an empty `who` must leave no key
  // behind. `dueSource` is filled in as stated because the candidate has a date but doesn't say
  // where it came from.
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

test('an older meeting never changes a date that was set in a later one', () => {
  const what = 'Send Lena the pricing deck'
  const said = (due: string, at: number) => found(what, { due, evidence: source(`meeting:${at}`, at) })
  const { loops, loop } = listWith(said('2026-11-20', NOW))
  // The merge runs later, but the mention is a day older than the loop's last one. Its evidence is
  // added and its date ignored. The next mention is a day newer, so its date wins.
  mergeLoops(loops, [said('2026-11-13', NOW - DAY)], NOW + HOUR)
  expect(loop).toMatchObject({ due: '2026-11-20', evidence: [{ at: NOW }, { at: NOW - DAY }] })
  mergeLoops(loops, [said('2026-11-27', NOW + DAY)], NOW + DAY)
  expect(loops).toMatchObject([{ due: '2026-11-27' }])
})

test('a further mention of an open matter is added to its loop, but each source only once', () => {
  const { loops, loop } = listWith(found('Send Lena the revised pricing deck', { origin: 'inferred' }))
  // Each field follows its own rule: stakes rise from 2 to 3, confidence stays at 0.8 because the
  // higher value is kept, and one explicit mention makes the whole loop explicit.
  const news = found('Revised pricing deck for Lena', {
    who: ['Lena'],
    due: '2026-11-13',
    stakes: 3,
    confidence: 0.6,
    evidence: source('day:2026-11-10'),
  })
  expect(mergeLoops(loops, [news], NOW + HOUR)).toEqual({ created: [], updated: [loop], skipped: 0 })
  expect(loop).toMatchObject({
    who: ['Lena'],
    due: '2026-11-13',
    stakes: 3,
    confidence: 0.8,
    origin: 'explicit',
  })
  // The loops are changed in place, so a copy is needed to compare with. The second merge finds
  // the key `day:2026-11-10` already there and keeps the earlier `updatedAt`.
  const after = structuredClone(loops)
  mergeLoops(loops, [news], NOW + DAY)
  expect(loops).toEqual(after)
  expect(loop.evidence.map(({ key }) => key)).toEqual(['meeting:m1', 'day:2026-11-10'])
  expect(loop.updatedAt).toBe(NOW + HOUR)
})

test('of two matters that are much alike, a further mention belongs to the one in the same words', () => {
  const garage = found('Pay the rent for the garage', { due: '2026-11-15' })
  const { loops } = listWith(found('Pay the rent', { due: '2026-11-05' }))
  // With `saysJust`, the two rents become separate loops in the first place. The next merge uses
  // the looser default, by which both may match; the loop in the same words must then win over the
  // first in the list, or the date of the plain rent would change from the 5th to the 16th.
  mergeLoops(loops, [garage], NOW, { isSameAs: saysJust })
  mergeLoops(loops, [{ ...garage, due: '2026-11-16', evidence: source('day:2026-11-10') }], NOW)
  expect(loops.map(({ due }) => due)).toEqual(['2026-11-05', '2026-11-16'])
})

test('a candidate that is linked to a loop or names its id is added to it, whatever its words are', () => {
  const links = { meetingId: 'm1', actionKey: 'k1' }
  const { loops, loop } = listWith(found('Send Lena the pricing deck', { links }))
  // The third candidate has the same action key but another meeting. A key only counts together
  // with its meeting, so it gets a loop of its own.
  const named = [
    found('把报价单发给莉娜', { sameAs: loop.id }),
    found('Prepare numbers', { links }),
    found('Prepare numbers', { links: { meetingId: 'm2', actionKey: 'k1' } }),
  ]
  // `loop` is listed twice, once for each candidate that joined it. `loops[1]` exists by the time
  // it is read, since the merge runs first.
  expect(mergeLoops(loops, named, NOW)).toMatchObject({
    updated: [loop, loop],
    created: [loops[1]],
  })
})

test('two to-dos, or two action items of a meeting, never share a loop', () => {
  const item = (actionKey: string, meetingId = 'm1') => ({ links: { meetingId, actionKey } })
  const loops: FollowUpLoop[] = []
  // Five candidates give four loops: the login bug with `k3` comes from another meeting, so its
  // different key doesn't keep it apart and its words join it to the first.
  mergeLoops(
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

test('two lines of a text never share a loop, but a mention without a line joins one of them', () => {
  const texts = [
    'Tom fixes the login bug',
    'Tom fixes the export bug',
    '王总提交第三季度税表',
    '王总提交第四季度税表',
  ]
  const candidates = texts.map((what, action) => found(what, { kind: 'waiting', action }))
  const loops: FollowUpLoop[] = []
  mergeLoops(loops, [...candidates, found('The login bug that Tom fixes')], NOW)
  expect(loops.map(({ what }) => what)).toEqual(texts)
})

test('two lines of a text do not share a loop that existed before', () => {
  const { loops, loop } = listWith(found('Tom fixes the login bug', { kind: 'waiting' }))
  const evidence = source('meeting:m2')
  const lines = ['Tom fixes the login bug', 'Tom fixes the export bug']
  const { updated, created } = mergeLoops(
    loops,
    lines.map((what, action) => found(what, { kind: 'waiting', action, evidence })),
    NOW,
  )
  expect([updated, created.length]).toEqual([[loop], 1])
})

test('a loop with many sources keeps the first and the last three', () => {
  const { loops, loop } = listWith(found('Renew the lease', { evidence: source('todo:t1') }))
  const later = ['a', 'b', 'c', 'd', 'e'].map((key) => found('Renew the lease', { evidence: source(key) }))
  mergeLoops(loops, later, NOW)
  // With `d`, the list grows to five and `a` is dropped; with `e`, `b` goes.
  expect(loop.evidence.map(({ key }) => key)).toEqual(['todo:t1', 'c', 'd', 'e'])
})

test('a loop that gets an action item is linked to the meeting of that item too', () => {
  const { loops, loop } = listWith(found('Lena sends the contract', { links: { meetingId: 'm1' } }))
  const others = [
    { todoId: 't1' },
    { meetingId: 'm2', actionKey: 'k2' },
    { meetingId: 'm3', actionKey: 'k3' },
  ]
  mergeLoops(
    loops,
    others.map((links) => found('Lena sends the contract', { links })),
    NOW,
  )
  // The loop's own `m1` gives way to `m2`, because `k2` is only valid there. Afterwards the loop
  // has an action key, so the link to `m3` and `k3` changes nothing.
  expect(loop.links).toEqual({ meetingId: 'm2', actionKey: 'k2', todoId: 't1' })
})

const stated = { due: '2026-11-13', dueTime: '10:00', dueSource: 'stated' } as const
const guessed = { due: '2026-11-20', dueSource: 'inferred' } as const

// Each row gives the date before, the date in the new mention and the result. A mention without
// `dueSource` counts as stated. A new date without a time also removes the old time, which
// belonged to the old date.
test.each([
  ['a guessed date does not replace a stated one', stated, guessed, stated],
  ['a stated date replaces a guessed one', guessed, stated, stated],
  ['a stated date replaces another date and its time', stated, { due: '2026-11-16' }, { due: '2026-11-16' }],
  ['a date that only a mail names replaces none', stated, { due: '2026-11-16', isHearsay: true }, stated],
  ['the same date without a time keeps the time', stated, { due: '2026-11-13' }, stated],
  [
    'a guessed date that somebody names becomes a stated one',
    guessed,
    { due: '2026-11-20' },
    { due: '2026-11-20' },
  ],
  ['a mention without a date keeps the date', guessed, {}, guessed],
] as const)('%s', (_, before, news, after) => {
  const { loops, loop } = listWith(found('Renew the lease', before))
  // The mention is as old as the loop's first source, not older, so it isn't outdated and the
  // rules for dates apply in every row.
  mergeLoops(loops, [found('Renew the lease', { ...news, evidence: source('meeting:m2') })], NOW)
  const { due, dueTime, dueSource } = loop
  // The defaults come before `after`, so a row only names what differs from a stated date without
  // a time.
  expect({ due, dueTime, dueSource }).toEqual({ dueTime: undefined, dueSource: 'stated', ...after })
})

const closedAt = NOW
// The two numbers are days after the closing: first when the merge runs, then when the matter was
// mentioned. A done loop holds for two days and others for 30, and the limit itself already lets a
// new loop open. Within that time a later mention opens one, unless the loop was refused or the
// same meeting is merely searched again. A chat keeps its key while it grows, so there only the
// time of the mention counts.
test.each([
  ['done, and its meeting is searched again that evening', 'done', 'meeting:m1', 0.3, 0.2, false],
  ['done, and an earlier meeting mentions it', 'done', 'meeting:m2', 1, -1, false],
  ['done, and a meeting on the next day mentions it', 'done', 'meeting:m2', 1, 1, true],
  ['done for two days', 'done', 'meeting:m1', 2, -1, true],
  ['refused, and a meeting a week later mentions it', 'refused', 'meeting:m2', 7, 7, false],
  ['refused a month ago', 'refused', 'meeting:m2', 30, 30, true],
  ['dropped with its to-do, and a meeting a week later mentions it', 'dropped', 'meeting:m2', 7, 7, true],
  ['done, and the user asks for it again in the chat', 'done', 'chat:2026-11-10', 0.2, 0.1, true],
  ['done, and the user had asked for it in the chat before', 'done', 'chat:2026-11-10', 0.2, -0.1, false],
  ['refused, and the chat mentions it again', 'refused', 'chat:2026-11-10', 0.2, 0.1, false],
  ['parked, and its meeting is searched again', 'parked', 'meeting:m1', 7, -1, false],
  ['parked, and a meeting a week later mentions it', 'parked', 'meeting:m2', 7, 7, true],
] as const)(
  'whether a matter gets a new loop when the old one is %s',
  (_, status, key, days, saidAfterDays, isNew) => {
    // For `meeting:m2`, the old loop comes from `m1`, so the mention has a source new to it. In
    // the other rows the loop already has the source.
    const heard = key === 'meeting:m2' ? 'meeting:m1' : key
    const { loops, loop } = listWith(found('Renew the lease', { evidence: source(heard) }), {
      ...(status === 'refused' ? { status: 'dropped', closedWhy: REFUSED } : { status }),
      closedAt,
    })
    // Whether the mention is skipped or opens a new loop, the closed one must stay as it was.
    const before = structuredClone(loop)
    const again = found('Renew the lease', { evidence: source(key, closedAt + saidAfterDays * DAY) })
    const { created, skipped } = mergeLoops(loops, [again], closedAt + days * DAY)
    expect([created.length, skipped]).toEqual(isNew ? [1, 0] : [0, 1])
    expect(loop).toEqual(before)
  },
)

test('mail is compared by thread alone, and a new message in a closed thread opens a new loop', () => {
  const mail = (what: string, thread: string, at = NOW) =>
    found(what, { evidence: source(`mail:${thread}`, at) })
  const { loops, loop } = listWith(mail('Reply to Lena about the offer', 'a'))
  // The merge runs 23 hours after the closing below, well within the two days for done loops. So
  // it is the time of the message that decides: one from before the closing is skipped, and one
  // from an hour after it opens a loop.
  const merge = (candidate: LoopCandidate) => mergeLoops(loops, [candidate], NOW + DAY, { byEvidence: true })

  expect(merge(mail('Reply to Lena about the offer', 'b')).created).toHaveLength(1)
  expect(merge(mail('Confirm Tuesday', 'a')).updated).toEqual([loop])
  Object.assign(loop, { status: 'done', closedAt: NOW + HOUR })
  expect(merge(mail('Confirm Tuesday', 'a')).skipped).toBe(1)
  expect(merge(mail('Confirm Tuesday', 'a', NOW + 2 * HOUR)).created).toHaveLength(1)
})
