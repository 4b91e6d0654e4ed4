/*
 * Checks when a mention reaches the follow-up ledger and how Markdown is flattened for a banner.
 * The tests of presence share isAway, which idleSeconds reads on every call, so flipping it
 * halfway through a test brings the user back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openLoop } from '../../testing/open-loop.ts'
import { changeLedger, readLedger } from '../followups/ledger.ts'
import { bannerText, recordMentioned } from './result-banner.ts'

let isAway = true
useFreshHome()
useBareDesktop({ windows: { all: () => [] }, power: { idleSeconds: () => (isAway ? 3600 : 0) } })
beforeEach(() => {
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  vi.useFakeTimers({ now: new Date('2026-11-03T09:30') })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

// From 09:30, 30 minutes lead to 10:00 on the same day and one raise; ten days lead to another
// date and none.
test.each([
  ['later on the same day', 30 * 60_000, 1],
  ['after a holiday', 10 * 24 * 60 * 60_000, 0],
])('what was said to an empty room, for a user who comes back %s', async (_, absence, mentions) => {
  isAway = true
  changeLedger(({ loops }) => void loops.push(openLoop('2026-11-02T10:00', { what: 'Send Lena the offer' })))
  // Awaiting this here would hang, since the fake clock only moves further down.
  const recorded = recordMentioned('Still open: the offer for Lena')
  vi.setSystemTime(Date.now() + absence)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(readLedger().loops[0]!.raises).toEqual([])
  isAway = false
  await vi.advanceTimersByTimeAsync(1000)
  await recorded
  expect(readLedger().loops[0]!.raises).toHaveLength(mentions)
})

test('a banner has the paragraphs, headings and lists of an answer in one line', () => {
  const answer =
    'It was **a quiet day**\n\n## Coming up\n\n- Call [Lena](https://a.example)\n- Lunch\n\nThat is all.\n\nSee you!'
  // "That is all." already ends in a full stop, so no dot follows it.
  expect(bannerText(answer)).toBe(
    'It was a quiet day · Coming up · Call Lena · Lunch · That is all. See you!',
  )
})
