/*
 * Two tables pair raw error messages with the verdict expected for them: the kind of failure, and
 * whether the request was too long for the model.
 */
import { expect, test } from 'vitest'
import { isTooLong, modelFailure } from './model-failure.ts'

// The status alone doesn't settle the kind in these rows: 429 stands for "busy" or, with an
// exceeded quota, for "allowance", and 402 for "allowance" or "payment". Words alone don't either:
// a 400 that mentions "auth" or "tokens" is expected to be a plain "error". Some messages carry
// the prefix that Electron puts before errors of a remote method.
test.each([
  ['assistJson HTTP 401: {"error":"expired"}', 'auth'],
  ['assistJson HTTP 403: no allowance for this account', 'auth'],
  ['assistJson HTTP 429: too many requests', 'busy'],
  ['assistJson HTTP 429: {"error":"quota_exceeded"}', 'allowance'],
  ['assistJson HTTP 402: your allowance is used up', 'allowance'],
  ['assistJson HTTP 402: {"error":"Insufficient Balance"}', 'payment'],
  ['assistJson HTTP 503: upstream busy', 'error'],
  ['assistJson HTTP 400: maximum context length is 64000 tokens', 'error'],
  ['assistJson HTTP 400: invalid auth header format', 'error'],
  ["Error invoking remote method 'assist:chat': Error: assist HTTP 429: slow down", 'busy'],
  ['Not signed in — sign in to continue', 'auth'],
  ['unauthorized', 'auth'],
  ['Rate limit reached', 'busy'],
  ['fetch failed', 'network'],
  ['The operation was aborted due to timeout', 'network'],
  ["Ombrel's background service is offline", 'service'],
  ["Couldn't save that — the disk is full. Free some space, then try again.", 'disk'],
  ['token budget exceeded', 'error'],
  ['could not generate an answer', 'error'],
])('the error %j is a failure of the kind "%s"', (message, failure) => {
  expect(modelFailure(message)).toBe(failure)
})

// The rows with false use similar words for other limits: the length of the answer, tokens per
// minute, and time.
test.each([
  ['assistJson HTTP 400: maximum context length is 64000 tokens', true],
  ['assistJson HTTP 400: {"error":{"message":"prompt is too long: 205000 tokens > 200000 maximum"}}', true],
  ["Error invoking remote method 'assist:chat': Error: assist HTTP 400: context_length_exceeded", true],
  ['assistJson HTTP 413', true],
  ['assistJson HTTP 400: The input token count (1048577) exceeds the maximum', true],
  ['assistJson HTTP 400: Invalid max_tokens value, the valid range of max_tokens is [1, 8192]', false],
  ['assistJson HTTP 429: too many tokens per minute', false],
  ['assistJson HTTP 504: the request took too long', false],
])('whether the error %j means that the request was too long: %s', (message, expected) => {
  expect(isTooLong(message)).toBe(expected)
})
