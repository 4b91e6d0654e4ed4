import { afterEach, expect, test, vi } from 'vitest'
import type { ModelFailure } from '../../shared/model-failure.ts'
import { isGivenUp } from './pending.ts'

afterEach(() => void vi.useRealTimers())

test('a meeting waits some days for its summary, and without limit while the gateway refuses it', () => {
  vi.useFakeTimers()
  const isGivenUpAfter = (days: number, notified?: ModelFailure) =>
    isGivenUp({ since: Date.now() - days * 24 * 3600_000, notified })
  expect([isGivenUpAfter(2.99, 'error'), isGivenUpAfter(3, 'error'), isGivenUpAfter(4)]).toEqual([
    false,
    true,
    true,
  ])
  for (const reason of ['auth', 'network'] as const)
    expect([isGivenUpAfter(13, reason), isGivenUpAfter(14, reason)]).toEqual([false, true])
  expect([isGivenUpAfter(400, 'allowance'), isGivenUpAfter(400, 'busy')]).toEqual([false, false])
})
