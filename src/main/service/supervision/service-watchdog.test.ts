/*
 * Runs the watchdog on a fake clock with a mocked health check, and counts the restarts it asks
 * for. The steps build on each other, because the watchdog keeps its misses and the time of its
 * last restart between them.
 */
import { expect, test, vi } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useMac } from '../../../testing/mac.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { checkLocalService } from '../local-service.ts'
import { startServiceWatchdog } from './service-watchdog.ts'
import { restartLocalService } from './supervision.ts'

vi.mock('../local-service.ts', () => ({ checkLocalService: vi.fn() }))
vi.mock('./supervision.ts', () => ({ restartLocalService: vi.fn(async () => {}) }))
useMac()

/** Returns how often the local service is restarted during this many checks, which the watchdog makes every 20 s. */
async function restarts(checks: number, reachable: boolean): Promise<number> {
  vi.mocked(checkLocalService).mockResolvedValue({ reachable })
  vi.mocked(restartLocalService).mockClear()
  await vi.advanceTimersByTimeAsync(checks * 20_000)
  return vi.mocked(restartLocalService).mock.calls.length
}

test('a local service that stays silent for a minute is restarted, at most every three minutes', async () => {
  vi.useFakeTimers()
  useDesktop(createDesk({ isPackaged: true }))
  startServiceWatchdog()
  // A second timer would double the misses, and the two checks below would already cause a
  // restart.
  startServiceWatchdog()

  expect(await restarts(2, false)).toBe(0)
  expect(await restarts(1, true)).toBe(0)
  expect(await restarts(2, false)).toBe(0)
  expect(await restarts(1, false)).toBe(1)
  // Eight checks are 160 s, still under the gap of 180 s. The ninth reaches it exactly, which is
  // enough.
  expect(await restarts(8, false)).toBe(0)
  expect(await restarts(1, false)).toBe(1)

  setRunningWork({ isRecording: true })
  expect(await restarts(20, false)).toBe(0)
  setRunningWork({ isRecording: false })
  // Misses went on counting during the recording, so one more check suffices.
  expect(await restarts(1, false)).toBe(1)
})
