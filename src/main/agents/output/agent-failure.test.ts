/*
 * Checks that a message in which an agent reports a failure is told apart from an answer that
 * merely mentions one. Sample sentences go through two readers: `problemIn` finds its patterns
 * anywhere in an error message, while `problemInPlaceOfAnswer` wants the printed text to begin as
 * a notice does. The first test covers limits, versions and sign-ins with the details read from
 * them. The second sets sign-in notices against answers that use nearly the same words.
 */
import { expect, test } from 'vitest'
import { problemIn, problemInPlaceOfAnswer } from './agent-failure.ts'

/**
 * The words after "resets" are kept up to a full stop, a line break or 30 characters. So `back`
 * may be "3pm" or "3pm (Europe/Berlin)", and only its beginning can be compared.
 */
const AT_THREE = { kind: 'quota', back: expect.stringMatching(/^3pm/), resetsAt: expect.any(Number) }

// A row with null is a text that must stay an answer. The full stop isn't part of the time: "try
// again at 3:05 PM." gives "3:05 PM".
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
  // Words in front don't matter in an error message, but would stop the same text from counting as
  // a notice in an answer. Rows with null are left out, since `problemIn` does find "Not logged
  // in" in the middle of a sentence.
  if (problem) expect(problemIn(`Reading the folder … ${words}`)).toEqual(problem)
  // The padded text has exactly 1200 characters, the first length that is too long for a notice.
  // The length is taken before the text is trimmed, so spaces count.
  expect(problemInPlaceOfAnswer(words.padEnd(1200))).toBeNull()
})

test('a sign-in that has ended is told from an answer about one', () => {
  // A notice may start with "Failed to authenticate" or "API Error: 401", and may end with a
  // request to sign in, but nothing else may stand around it.
  const notices = [
    'Failed to authenticate. API Error: 401 OAuth token has expired. Please obtain a new token or refresh your existing token.',
    'OAuth token has expired. Please obtain a new token or refresh your existing token.',
    'OAuth token has expired.',
    'OAuth access token has been revoked',
    'Login expired · Please run /login',
    'OAuth token revoked · Please run /login',
    'OAuth session expired. Please run /login',
    'Failed to authenticate: OAuth session expired and could not be refreshed',
    'Failed to authenticate: OAuth token revoked. Log in again.',
    'API Error: 401 OAuth token has expired. Please obtain a new token or refresh your existing token. · Please run /login',
    'Your login expired. Run /login.',
    'Not logged in · Please run /login',
    'Not logged in',
    'Invalid API key · Please run /login',
    'Your access token could not be refreshed because your refresh token has expired. Please log out and sign in again.',
    'Your access token could not be refreshed because your refresh token was already used. Please log out and sign in again.',
    'Your access token could not be refreshed because your refresh token was revoked. Please log out and sign in again.',
    'Your authentication session could not be refreshed automatically. Please log out and sign in again.',
    'ERROR: Your access token could not be refreshed. Please log out and sign in again.',
    'Your authentication token has expired. Please try signing in again.',
    'Provided authentication token is expired. Please try signing in again.',
    'Your session has expired. Please log in again.',
  ]
  // A reader that finds nothing leaves an empty place in the joined text, as in "login,", so a
  // notice passes only if both readers know it.
  const kinds = (words: string) => [problemIn(words)?.kind, problemInPlaceOfAnswer(words)?.kind]
  expect(notices.filter((notice) => kinds(notice).join() !== 'login,login')).toEqual([])
  // One word can decide: "OAuth token has expired." is a notice, but "The OAuth token has
  // expired." is an answer, because "The" isn't among the words that may come first. Other rows go
  // on after the notice with something that isn't a request to sign in, or with a new paragraph.
  const answers = [
    'OAuth tokens expire after an hour; the job in auth.ts renews them.',
    'The OAuth token has expired.',
    'The OAuth token has expired because the refresh job never ran. I fixed it in auth.ts.',
    'Your OAuth token has expired in the staging environment: run `npm run renew` to get a new one.',
    'OAuth token has expired: that is what the log says 14 times since Monday. The cause is the clock of the server.',
    'OAuth token has expired in the fixture of the test, so I renewed it.',
    'OAuth token has expired. I wrote a new one into .env.',
    '“OAuth token has expired” means that the server wants a new sign-in.',
    '"OAuth token has expired" comes from line 14 of auth.ts. Please run the tests again.',
    'Your access token could not be refreshed because the client secret in .env has a space at its end. I removed it.',
    'Login expired sessions are deleted by the job at night.',
    'Not logged in users see the landing page now.',
    'Not authenticated requests get a 401, as you wanted.',
    'Invalid API key errors are now shown to the user.',
    'Your session expired early because the cookie lasted a minute. Now it lasts a day.',
    'API Error: 401 means that the OAuth token has expired; the page now asks the user to sign in again.',
    'Login expired: I changed the text of this message to "Please sign in again".',
    'Your session has expired. Please log in again.\n\nThis text now stands in messages.ts, in all five languages.',
    'Please run /login in the test app to see the new page.',
    'Authentication required. I added this header to the three routes.',
    'The token of the test user was revoked, so I made a new one. Please sign in again there.',
    'Session expired pages now lead back to the form.',
    'Fixed: the session expired too early. Please log in again to try it.',
    '登录已过期的用户会看到新的页面。',
  ]
  // Only the strict reader is asked, since `problemIn` would take many of these for an ended
  // sign-in. Comparing lists shows every wrong sentence at once.
  expect(answers.filter(problemInPlaceOfAnswer)).toEqual([])
})
