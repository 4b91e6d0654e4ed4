/*
 * Checks on fake timers that the race between work and time limit ends properly either way.
 */
import { expect, test, vi } from 'vitest'
import { inTime } from './in-time.ts'

test('work that is done or has failed leaves no timer behind, and late work has no result', async () => {
  vi.useFakeTimers()
  expect(await inTime(1000, Promise.resolve('done'))).toBe('done')
  await expect(inTime(1000, Promise.reject(new Error('failed')))).rejects.toThrow('failed')
  expect(vi.getTimerCount()).toBe(0)
  // This promise never settles, so only the timer can end the wait.
  const late = inTime(1000, new Promise(() => {}))
  vi.advanceTimersByTime(1000)
  expect(await late).toBeNull()
})
