import { expect, test } from 'vitest'
import { problemIn, problemInPlaceOfAnswer } from './agent-failure.ts'

const AT_THREE = { kind: 'quota', back: expect.stringMatching(/^3pm/), resetsAt: expect.any(Number) }

test.each([
  ['Usage limit reached. Resets at 5pm', { kind: 'quota', back: '5pm', resetsAt: expect.any(Number) }],
  [
    'ERROR: You’ve hit your usage limit. Upgrade to Pro or try again at 3:05 PM.',
    { kind: 'quota', back: '3:05 PM', resetsAt: expect.any(Number) },
  ],
  ['You’ve hit your session limit · resets 3pm', AT_THREE],
  ['You’ve hit your limit · resets 3pm (Europe/Berlin)', AT_THREE],
  ['5-hour limit reached ∙ resets 3pm', AT_THREE],
  ['Claude usage limit reached. Your limit will reset at 3pm (Europe/Berlin).', AT_THREE],
  ['API Error: 401 {"type":"error"} · Please run /login', { kind: 'login', hasExpired: true }],
  ['API Error: 400 version 2.1.251 or newer is required', { kind: 'outdated', needs: '2.1.251' }],
  [
    'Quota exceeded. Usage limit resets in 2 hours.',
    { kind: 'quota', back: '2 hours', resetsAt: expect.any(Number) },
  ],
  ['Invalid API key · Please run /login', { kind: 'login', hasExpired: true }],
  ['⚠ Workspace Trust Required\n\nPass --trust', { kind: 'other' }],
  ['The rate limit of this API is 60 requests a minute.', null],
  ['To fix "Not logged in", sign in again.', null],
])('%s', (words, problem) => {
  // An answer may speak of such things. The reason for a failure means them.
  expect(problemInPlaceOfAnswer(words)).toEqual(problem)
  if (problem) expect(problemIn(`Reading the folder … ${words}`)).toEqual(problem)
  expect(problemInPlaceOfAnswer(words.padEnd(1200))).toBeNull()
})
