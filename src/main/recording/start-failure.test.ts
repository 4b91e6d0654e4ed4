import { expect, test } from 'vitest'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { startFailure } from './start-failure.ts'

const STARTING = 'Ombrel is still starting — try again in a moment.'
const NOT_RUNNING = "Ombrel's background service isn't running — quit and reopen Ombrel, then try again."
const SLOW = "Ombrel's recorder didn't answer in time — try again in a moment."

test.each([
  ['', "Couldn't start — try again."],
  ['HTTP 401', "You're signed out — sign in and try again."],
  ['fetch failed', STARTING],
  [
    'microphone denied',
    'Allow the microphone and system audio (Settings → Privacy & permissions), then try again.',
  ],
  ['The operation was aborted due to timeout', SLOW],
  ['helper handshake timed out at stage ready', SLOW],
  ['daemon MCP HTTP 502', STARTING],
  ['daemon MCP HTTP 500: Traceback: /usr/lib/python3/asyncio/author.py', STARTING],
  [
    "[Errno 13] Permission denied: '/Users/maya/.ombrel/data/note-taking/2026-10-02'",
    "Ombrel couldn't create this meeting's folder on your Mac — quit and reopen Ombrel, then try again.",
  ],
  [
    "Ombrel's background service isn't running. Open the Ombrel app to start its background service, then try again.",
    NOT_RUNNING,
  ],
  [
    'uv venv creation failed. No space left.',
    "Ombrel couldn't finish setting up its recorder (a one-time download) — check your connection and try again.",
  ],
  [`Couldn't ${'x'.repeat(300)}`, `Couldn't ${'x'.repeat(151)}`],
  ['x'.repeat(200), `Couldn't start: ${'x'.repeat(90)}`],
])('a recording that could not start because of "%s" is explained to the user', (message, text) => {
  expect(startFailure(message)).toMatchObject({ message, texts: { en: text } })
})

test('a start that finds the local service gone says what to do about it', () => {
  expect(startFailure(new ErrorForUser(SERVICE_STATES.offline)).texts.en).toBe(NOT_RUNNING)
})
