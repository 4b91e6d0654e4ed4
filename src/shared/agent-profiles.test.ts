/*
 * Checks the English and Chinese out-of-quota lines against a frozen clock, at the 20-hour limit,
 * just past it, and with no return time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type AgentCondition, agentStateLine } from './agent-profiles.ts'

// The expected strings hold fixed times, so outOfQuota and quotaBack must read the same unmoving
// now.
beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-04T10:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const HOUR_MS = 60 * 60 * 1000
const outOfQuota = (hours: number): AgentCondition => ({
  state: 'quota',
  resumesAt: Date.now() + hours * HOUR_MS,
})

test('an agent that is out of quota says when it is back, with the date if that is more than 20 hours away', () => {
  // Exactly 20 hours after 10:00 is 06:00 the next day, still without a date because the limit is
  // inclusive; 20.5 hours adds one.
  const lines = [outOfQuota(20), outOfQuota(20.5), { state: 'quota' as const }].flatMap((condition) => [
    agentStateLine('codex', condition).en,
    agentStateLine('codex', condition).zh,
  ])
  expect(lines).toEqual([
    'Out of quota — back at 06:00',
    '额度用完，06:00 恢复',
    'Out of quota — back Mar 5 06:30',
    '额度用完，3月5日 06:30 恢复',
    'Out of quota — back later',
    '额度用完，稍后恢复',
  ])
})
