/*
 * Tests the outbox through its stored file: messages are queued, said, rated or added to a brief,
 * and the file or the remaining budget is checked afterwards. Where a test needs a past, it writes
 * sent messages straight into the file, with times counted back from now. The budget and the
 * choice of the next message are both worked out from these records, so their ages and `counted`
 * flags decide the results.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { changeSettings } from '../foundation/settings.ts'
import {
  dropOutbox,
  outboxBudgetLeft,
  outboxHas,
  outboxSent,
  queueOutbox,
  rateOutbox,
  ridersOfBrief,
  sayNext,
} from './outbox.ts'
import { dailyBudget, type OutboxSent, type Rating } from './outbox-budget.ts'

useFreshHome()
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
const FILE = 'bot/outbox.json'

const stored = () => JSON.parse(readData(FILE))
const wanted = (text: string, changes = {}) => ({
  key: 'check-in',
  source: 'check-in' as const,
  marker: '',
  text,
  quotesOthers: true,
  quotesMail: false,
  expiresAt: Date.now() + DAY_MS,
  ...changes,
})
const sent = (agoMs: number, changes: Partial<OutboxSent> = {}): OutboxSent => ({
  at: Date.now() - agoMs,
  sources: ['follow-ups'],
  counted: true,
  ...changes,
})
/**
 * Two days is within the 14 days that are judged and more than one day ago, so that messages
 * without a rating count as ignored.
 */
const rated = (count: number, rating: Rating | undefined, daysAgo = 2, changes = {}) =>
  Array.from({ length: count }, () => sent(daysAgo * DAY_MS, { rating, ...changes }))

test('a waiting item can be found, replaced by one with the same key, and removed', () => {
  queueOutbox(wanted('first'))
  // `notBefore` only delays when an item is said; `outboxHas` finds it all the same.
  const id = queueOutbox(wanted('second', { notBefore: Date.now() + DAY_MS }))
  expect(stored()).toMatchObject({ v: 1, items: [{ id, text: 'second', createdAt: expect.any(Number) }] })
  expect([outboxHas({ key: 'check-in' }), outboxHas({ source: 'review' })]).toEqual([true, false])
  queueOutbox(wanted('late', { key: 'review', source: 'review', expiresAt: Date.now() }))
  expect(outboxHas({ source: 'review' })).toBe(false)
  dropOutbox((item) => item.id === id)
  expect(outboxHas({ key: 'check-in' })).toBe(false)
})

// Fewer than four reactions leave the budget at 2. Three good and one bad give 3 / 4 = 0.75, so 3
// messages. Eight good and 30 ignored give 8 / (8 + 3), about 0.73, which is also 3, while nine
// good alone reach 4. Ratings from 20 days ago, or of messages that weren't counted, change
// nothing.
test.each<[budget: number, rows: OutboxSent[]]>([
  [2, []],
  [2, rated(3, 'pos')],
  [3, [...rated(3, 'pos'), ...rated(1, 'neg')]],
  [4, rated(9, 'pos')],
  [1, [...rated(3, 'neg'), ...rated(1, 'pos')]],
  [2, [...rated(6, undefined), ...rated(1, 'pos')]],
  [3, [...rated(8, 'pos'), ...rated(30, undefined)]],
  [2, rated(9, 'neg', 20)],
  [2, rated(4, 'neg', 2, { counted: false })],
])('these reactions allow %i messages a day: case %#', (budget, rows) =>
  expect(dailyBudget(rows)).toBe(budget),
)

test('one message a day that is tied to the clock comes on top of the budget', () => {
  writeData(FILE, { sent: [sent(0), sent(0, { counted: false })] })
  // One of two ordinary messages is used up, and the timed one comes on top: 1 + 1 = 2.
  expect([outboxBudgetLeft(), outboxBudgetLeft({ isTimed: true })]).toEqual([1, 2])
  writeData(FILE, { sent: [sent(0), sent(0, { solo: true })] })
  expect([outboxBudgetLeft(), outboxBudgetLeft({ isTimed: true })]).toEqual([1, 1])
  writeData(FILE, { sent: [1, 2, 3].map(() => sent(0, { solo: true })) })
  // The first of the three timed messages is free, and the other two use up the budget of 2.
  expect([outboxBudgetLeft(), outboxBudgetLeft({ isTimed: true })]).toEqual([0, 0])
})

test('a reaction rates the last message, and a message is rated only once', () => {
  const ratings = () => stored().sent.map(({ rating }: OutboxSent) => rating)
  // The first entry is older than the 45 days that are kept, so only three ratings are read back
  // below.
  writeData(FILE, {
    sent: [
      sent(50 * DAY_MS),
      sent(2 * DAY_MS),
      sent(20 * MINUTE_MS),
      sent(5 * MINUTE_MS, { counted: false, sources: ['review'] }),
    ],
  })
  rateOutbox('neg')
  // Finds nothing to rate: the message of 20 minutes ago has its rating, and the last one wasn't
  // counted.
  rateOutbox('pos')
  // The latest follow-up is already rated, and the search doesn't go back to the one from two days
  // ago.
  rateOutbox('pos', 'follow-ups')
  expect(ratings()).toEqual([undefined, 'neg', undefined])
  // A tapped chip, unlike a written answer, can also rate a message that wasn't counted.
  rateOutbox('pos', 'review')
  expect(ratings()).toEqual([undefined, 'neg', 'pos'])
})

test('an item for a brief waits until the brief has reached the user', () => {
  const heard: unknown[] = []
  const forget = outboxSent.on((items) => heard.push(...items.map(({ text }) => text)))
  expect(ridersOfBrief()).toBeNull()
  queueOutbox(wanted('How is the quote?'))
  changeSettings({ heartbeat: { enabled: false } })
  expect(ridersOfBrief()).toBeNull()
  changeSettings({ heartbeat: { enabled: true } })
  const riders = ridersOfBrief()!
  // Asking for the lines neither removes the item nor tells the listeners; `recordSaid` does both.
  expect([riders.lines, outboxHas({ key: 'check-in' }), heard]).toEqual([['', 'How is the quote?'], true, []])
  riders.recordSaid()
  expect(stored()).toMatchObject({ items: [], sent: [{ sources: ['check-in'], counted: false }] })
  // What rode a brief isn't counted, so the full budget of 2 is left.
  expect([heard, outboxBudgetLeft()]).toEqual([['How is the quote?'], 2])
  forget()
})

test('a message that could not be posted waits for another time', async () => {
  const now = { isBusy: false, isTurnRunning: false, isQuietTime: false, isAway: false }
  const gates = { ...now, isCrowded: false, isBriefSoon: false }
  queueOutbox(wanted('How is the quote?'))
  // The item is removed and recorded only after `post` has succeeded, so a rejection leaves both
  // lists as they were.
  const failing = sayNext(gates, () => Promise.reject(new Error('The chat can not be read')))
  await expect(failing).rejects.toThrow('The chat')
  expect(stored()).toMatchObject({ items: [{ text: 'How is the quote?' }], sent: [] })
  const said: string[] = []
  // The second round finds the outbox empty and posts nothing.
  for (let minute = 0; minute < 2; minute++) await sayNext(gates, async ({ text }) => void said.push(text))
  expect([said, stored().sent]).toMatchObject([['How is the quote?'], [{ counted: true }]])
})
