/*
 * Checks the rules that pick the next message from waiting items, and those that merge items into
 * one text or add them to a brief. The functions under test take all their input as arguments
 * except the time, which they read from `Date.now()`, so the clock is fixed at `NOW`. A case
 * starts from gates that hold nothing back and changes only those it is about.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  closingLines,
  type DispatchGates,
  mergedMessage,
  type OutboxItem,
  planDispatch,
  ridersForBrief,
} from './outbox-plan.ts'

const NOW = 1_800_000_000_000
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW }))

function item(source: OutboxItem['source'], changes: Partial<OutboxItem> = {}): OutboxItem {
  // One millisecond after `NOW` is the earliest expiry that still counts as waiting. All items
  // share one `createdAt`, so only the source decides their order.
  const fields = { id: source, key: source, marker: '', text: source, createdAt: NOW, expiresAt: NOW + 1 }
  return { ...fields, quotesOthers: false, quotesMail: false, source, ...changes }
}
const followUps = item('follow-ups')
const approval = item('approval', { chips: ['>>> yes'] })
const review = item('review')
const checkIn = item('check-in')
const withChips = item('follow-ups', { chips: ['>>> done'] })
const solo = item('follow-ups', { solo: true })

const OPEN: DispatchGates = {
  isBusy: false,
  isTurnRunning: false,
  isQuietTime: false,
  isAway: false,
  isCrowded: false,
  isBriefSoon: false,
  budgetLeft: 1,
  timedBudgetLeft: 1,
}
/**
 * The gates that `isForced` overrides. `isBusy` and `isTurnRunning` are not among them and hold
 * back even a forced message.
 */
const SOFT = { isQuietTime: true, isAway: true, isCrowded: true, budgetLeft: 0, timedBudgetLeft: 0 }
const SHARE = 'the day has had its share'

// A list in the last column is compared with `send`, a string with `held`, where an empty one
// means that nothing is ready. With `withChips`, `approval` and `review`, the approval is skipped
// because the lead already has chips, and the review still rides. With `followUps` as the lead,
// the approval fits, and nothing may follow it.
test.each<[items: OutboxItem[], gates: Partial<DispatchGates>, said: OutboxItem[] | string]>([
  [[], {}, ''],
  [[checkIn], {}, [checkIn]],
  [[checkIn], { isBusy: true }, 'busy'],
  [[checkIn], { isTurnRunning: true }, 'a turn is in flight'],
  [[checkIn], { isQuietTime: true }, 'quiet hours'],
  [[checkIn], { isAway: true }, 'away'],
  [[checkIn], { isCrowded: true }, 'courtesy gap'],
  [[checkIn], { budgetLeft: 0 }, SHARE],
  [[checkIn], { ...SOFT, isForced: true }, [checkIn]],
  [[checkIn], { isBusy: true, isForced: true }, 'busy'],
  [[review], { isBriefSoon: true }, 'a brief is about to speak'],
  [[review, checkIn], { isBriefSoon: true }, [checkIn]],
  [[checkIn, review, followUps], {}, [followUps, review, checkIn]],
  [[withChips, approval, review], {}, [withChips, review]],
  // The "yes" below a card must not answer what a rider asks.
  [[followUps, approval, review], {}, [followUps, approval]],
  [[solo, review], { isBriefSoon: true, budgetLeft: 0 }, [solo]],
  [[solo, review], { timedBudgetLeft: 0 }, SHARE],
  [[item('review', { rideOnly: true })], {}, 'only riders'],
  [
    [item('review', { rideOnly: true }), checkIn],
    {},
    [item('review', { rideOnly: true }), checkIn].reverse(),
  ],
  [[followUps, item('review', { leadOnly: true })], {}, [followUps]],
  [[item('review', { notBefore: NOW + 1 })], {}, ''],
])('the plan says the right items, or why nothing is said: case %#', (items, gates, said) => {
  const { send, held } = planDispatch(items, { ...OPEN, ...gates })
  expect(typeof said === 'string' ? held : send).toEqual(said)
})

test('an expired item is reported and not said', () => {
  const late = item('review', { expiresAt: NOW })
  // An item whose expiry equals the present moment has expired. As nothing else is ready, `held`
  // stays empty.
  expect(planDispatch([late], OPEN)).toEqual({ send: [], expired: [late], held: '' })
})

test('a message ends with the lines of its riders and one set of chips', () => {
  const lead = item('follow-ups', { text: 'A\nB\n', chips: ['>>> [x:1] ok'] })
  const rider = item('review', { tail: ['Also:', 'tail line'], quotesMail: true })
  // The tail replaces the rider's own text, after one blank line. A single rider that quotes mail
  // marks the whole message.
  expect(mergedMessage([lead, rider])).toEqual({
    marker: lead.marker,
    text: 'A\nB\n\nAlso:\ntail line',
    quotesOthers: false,
    quotesMail: true,
    chips: ['[x:1] ok'],
  })
  // Blank text gives no lines at all, not even the separating one.
  expect(closingLines([item('review', { text: ' \n' })])).toEqual([])
})

test('at most two items are added to a brief, and none that has chips or must be sent alone', () => {
  expect(ridersForBrief([review, withChips, item('check-in', { solo: true })])).toEqual([review])
  // The items are sorted by source before the list is cut to two, so the check-in is left out
  // although it was passed second.
  expect(ridersForBrief([followUps, checkIn, review])).toEqual([followUps, review])
})
