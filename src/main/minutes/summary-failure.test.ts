/*
 * Pins down how the message of a failed summary is sorted into a kind, and how long each kind
 * keeps a meeting waiting.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { classifySummaryFailure, pendingExpired } from './summary-failure.ts'

afterEach(() => void vi.useRealTimers())

// A status outweighs the words after it, so the 400 with "auth header" is an error. The exception
// is the 402, which counts as refused because of the word "allowance".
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
  // The clock stands still, so the limits are met to the millisecond: exactly 3 days has expired,
  // 2.99 has not.
  vi.useFakeTimers()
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
