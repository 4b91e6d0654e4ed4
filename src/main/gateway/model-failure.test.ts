import { expect, test } from 'vitest'
import { serviceOffline } from '../service/local-service.ts'
import { ModelRefusal, modelFailure } from './model-failure.ts'

test.each([
  [401, '{"error":"expired"}', 'auth'],
  [403, 'no allowance for this account', 'auth'],
  [429, 'too many requests', 'busy'],
  [429, '{"error":"quota_exceeded"}', 'allowance'],
  [402, 'your allowance is used up', 'allowance'],
  [402, '{"error":"Insufficient Balance"}', 'payment'],
  [503, 'upstream busy', 'error'],
  [502, '{"error":"model_server_unavailable","message":"ECONNREFUSED"}', 'server'],
  [400, 'invalid auth header format', 'error'],
])('a refusal with status %i and the words %s is a failure of the kind "%s"', (status, said, failure) => {
  expect(modelFailure(new ModelRefusal('assist', status, said))).toBe(failure)
})

test.each([
  [new TypeError('fetch failed'), 'network'],
  [new DOMException('The operation was aborted due to timeout', 'TimeoutError'), 'network'],
  [serviceOffline(), 'service'],
  [new Error('not saved', { cause: Object.assign(new Error('x'), { code: 'ENOSPC' }) }), 'disk'],
  [new Error('could not generate an answer'), 'error'],
])('%s is a failure of the kind "%s"', (error, failure) => expect(modelFailure(error)).toBe(failure))

test.each([
  [400, 'maximum context length is 64000 tokens', true],
  [400, '{"error":{"message":"prompt is too long: 205000 tokens > 200000 maximum"}}', true],
  [400, 'context_length_exceeded', true],
  [413, '', true],
  [400, 'The input token count (1048577) exceeds the maximum', true],
  [400, 'Invalid max_tokens value, the valid range of max_tokens is [1, 8192]', false],
  [429, 'too many tokens per minute', false],
  [504, 'the request took too long', false],
])(
  'whether status %i with the words %s means that the request was too long: %s',
  (status, said, isTooLong) => {
    expect(new ModelRefusal('assist', status, said).isTooLong).toBe(isTooLong)
  },
)
