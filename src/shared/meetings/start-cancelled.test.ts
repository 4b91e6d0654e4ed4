/*
 * Checks that a refused start is recognised from an error, a wrapped error and a plain string.
 */
import { expect, test } from 'vitest'
import { isStartCancelled } from './start-cancelled.ts'

test('a start that the user has refused is recognised even in an error that the bridge has wrapped', () => {
  const refusal = 'cancelled: recording not started — the consent notice was dismissed'
  const wrapped = `Error invoking remote method 'recording:start': Error: ${refusal}`
  expect([new Error(refusal), new Error(wrapped), wrapped].every(isStartCancelled)).toBe(true)
  // Inside a message, "cancelled:" counts only after a colon and white space, so "the user
  // cancelled: earlier" is no refusal.
  expect(
    [new Error('the user cancelled: earlier'), new Error('no microphone'), undefined].some(isStartCancelled),
  ).toBe(false)
})
