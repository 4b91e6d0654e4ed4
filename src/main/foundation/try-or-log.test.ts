/*
 * Checks both ways in which a step can fail, by throwing and by a rejected promise.
 */
import { expect, test, vi } from 'vitest'
import { tryOrLog } from './try-or-log.ts'

test('a step that fails at once or later is logged, and has no result', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const fail = () => {
    throw new Error('The disk is full.')
  }
  // The first result isn't awaited, so a plain step has to return its value itself, not a promise.
  expect([tryOrLog('not stored', () => 1), await tryOrLog('not stored', async () => 2)]).toEqual([1, 2])
  expect(warn).not.toHaveBeenCalled()
  expect([tryOrLog('not stored', fail), await tryOrLog('not sent', async () => fail())]).toEqual([null, null])
  expect(warn.mock.calls).toEqual([['not stored: The disk is full.'], ['not sent: The disk is full.']])
})
