/*
 * Pins down how a stored summary value turns into Markdown, how a failure message is sorted, when
 * a pending summary expires and when minutes count as being written. The first two run through
 * tables of inputs and expected results. The other two depend on state, a faked clock and a count
 * of runs that outlives a single call.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { beginFinalize, endFinalize, isFinalizing } from './finalize-state.ts'
import { classifySummaryFailure, pendingExpired, summaryText } from './summary-text.ts'

// Runs even if an expectation fails, so a frozen clock can't leak into later tests.
afterEach(() => vi.useRealTimers())

test.each([
  ['  ## Key Discussion Points\n- a\n', '## Key Discussion Points\n- a'],
  [undefined, ''],
  ['## Key Discussion Points\n—\n## Decisions\n- —', ''],
  [{ Decisions: '—', Risks: [] }, ''],
  [
    { 'Key Discussion Points': ['a', ' b '], Decisions: '—', Open_Questions: ['c'] },
    '## Key Discussion Points\n\n- a\n- b\n\n## Decisions\n\n—\n\n## Open Questions\n\n- c',
  ],
  [
    [{ point: 'Price', context: 'was too\nhigh', done: false }, { title: 'Beta' }],
    '- Price — was too high\n- Beta',
  ],
  [{ Decisions: { hire_signal: 'Yes' } }, '## Decisions\n\n### hire signal\n\nYes'],
  [['a', ['b', 3], null], '- a\n  - b\n  - 3'],
  [{ a: { b: { c: { d: 'kept', e: { f: 'too deep' } } } } }, '## a\n\n### b\n\n#### c\n\n#### d\n\nkept'],
])('%j reads as Markdown', (value, markdown) => {
  expect(summaryText(value)).toBe(markdown)
})

// A status code outweighs the words after it: a 400 that mentions auth stays an error. Without a
// code, the words decide.
test.each([
  ['assistJson HTTP 401: {"error":"expired"}', 'auth'],
  ['assistJson HTTP 403: forbidden', 'auth'],
  ['assistJson HTTP 429: too many requests', 'refused'],
  ['assistJson HTTP 402: your allowance is used up', 'refused'],
  ['assistJson HTTP 503: upstream busy', 'error'],
  ['assistJson HTTP 400: maximum context length is 64000 tokens', 'error'],
  ['assistJson HTTP 400: invalid auth header format', 'error'],
  ['Not signed in — sign in to continue', 'auth'],
  ['unauthorized', 'auth'],
  ['Rate limit reached', 'refused'],
  ['finalize CLI timeout', 'error'],
  ['token budget exceeded', 'error'],
])('the failure %j counts as %s', (message, kind) => {
  expect(classifySummaryFailure(message)).toBe(kind)
})

test('a meeting waits for its summary for days, and as long as the gateway refuses it', () => {
  vi.useFakeTimers()
  // The faked clock stands still, so an age of exactly 3 days can be tested; the limit itself
  // counts as expired.
  const isExpiredAfter = (days: number, notified?: 'auth' | 'refused' | 'error') =>
    pendingExpired({ since: Date.now() - days * 24 * 3600_000, notified })
  expect([isExpiredAfter(2.99, 'error'), isExpiredAfter(3, 'error'), isExpiredAfter(4)]).toEqual([
    false,
    true,
    true,
  ])
  expect([isExpiredAfter(10, 'auth'), isExpiredAfter(14, 'auth')]).toEqual([false, true])
  expect(isExpiredAfter(400, 'refused')).toBe(false)
})

test('minutes are being written until the last run has ended', () => {
  beginFinalize()
  beginFinalize()
  endFinalize()
  expect(isFinalizing()).toBe(true)
  endFinalize()
  // One end too many must not push the count below zero, or the next begin would go unnoticed.
  endFinalize()
  expect(isFinalizing()).toBe(false)
  beginFinalize()
  expect(isFinalizing()).toBe(true)
  endFinalize()
})
