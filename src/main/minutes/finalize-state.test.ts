/*
 * Checks that overlapping runs are counted and the flag falls with the last.
 */
import { expect, test } from 'vitest'
import { runningWork } from '../foundation/running-work.ts'
import { beginFinalize, endFinalize } from './finalize-state.ts'

test('minutes are being written until the last run has ended', () => {
  beginFinalize()
  beginFinalize()
  endFinalize()
  expect(runningWork.isFinalizing).toBe(true)
  endFinalize()
  // One end too many: the count stays at 0.
  endFinalize()
  expect(runningWork.isFinalizing).toBe(false)
  beginFinalize()
  expect(runningWork.isFinalizing).toBe(true)
  endFinalize()
})
