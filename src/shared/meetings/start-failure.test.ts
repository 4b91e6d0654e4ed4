/*
 * Checks which sentence the user gets for a raw error message, and that sentences already written
 * for the user survive a second pass. Several messages would fit more than one rule, so the table
 * also guards the order of the rules.
 */
import { expect, test } from 'vitest'
import { SERVICE_OFFLINE, serviceProblem } from '../service-state.ts'
import { isStartCancelled } from './start-cancelled.ts'
import { startFailureText } from './start-failure.ts'

const SLOW = "Ombrel's recorder didn't answer in time — try again in a moment."

// "HTTP 500: … author.py" also contains "python" and "auth", and "helper handshake timed out" also
// contains "helper": they get the right text because the rules for HTTP and for timeouts come
// earlier. The long cases pin the cuts: "Couldn't " has 9 characters, so 151 of the 300 x's fit
// into 160.
test.each([
  ['', "Couldn't start — try again."],
  [
    "You're already recording — the live window is open.",
    "You're already recording — the live window is open.",
  ],
  ['The operation was aborted due to timeout', SLOW],
  ['helper handshake timed out at stage ready', SLOW],
  ['daemon MCP HTTP 502', SERVICE_OFFLINE],
  ['daemon MCP HTTP 500: Traceback: /usr/lib/python3/asyncio/author.py', SERVICE_OFFLINE],
  ["Ombrel's background service timed out — try again in a moment.", SLOW],
  [
    "[Errno 13] Permission denied: '/Users/maya/.ombrel/data/note-taking/2026-10-02'",
    "Ombrel couldn't create this meeting's folder on your Mac — quit and reopen Ombrel, then try again.",
  ],
  [
    "Ombrel's background service isn't running. Open the Ombrel app to start its background service, then try again.",
    SERVICE_OFFLINE,
  ],
  [
    'uv venv creation failed. No space left.',
    "Ombrel couldn't finish setting up its recorder (a one-time download) — check your connection and try again.",
  ],
  [`Couldn't ${'x'.repeat(300)}`, `Couldn't ${'x'.repeat(151)}`],
  ['x'.repeat(200), `Couldn't start: ${'x'.repeat(90)}`],
])('a recording that could not start because of "%s" is explained to the user', (message, text) => {
  expect(startFailureText(message)).toBe(text)
})

test("the sentences about a local service that doesn't answer stay the same when an error carries them", () => {
  const problems = [{ isStarting: true } as const, {}].map((status) =>
    serviceProblem({ reachable: false, ...status }),
  )
  expect(problems.map((problem) => startFailureText(problem!))).toEqual(problems)
  // Three distinct values mean that the two sentences differ from each other and from the result
  // for a reachable service.
  expect(new Set([...problems, serviceProblem({ reachable: true })]).size).toBe(3)
})

test('a start that the user has refused is recognised even in an error that the bridge has wrapped', () => {
  const refusal = 'cancelled: recording not started — the consent notice was dismissed'
  const wrapped = `Error invoking remote method 'recording:start': Error: ${refusal}`
  expect([new Error(refusal), new Error(wrapped), wrapped].every(isStartCancelled)).toBe(true)
  expect(
    [new Error('the user cancelled: earlier'), new Error('no microphone'), undefined].some(isStartCancelled),
  ).toBe(false)
})
