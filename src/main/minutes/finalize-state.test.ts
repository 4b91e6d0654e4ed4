import { expect, test } from 'vitest'
import { beginFinalize, endFinalize, isFinalizing } from './finalize-state.ts'

test('minutes are being written until the last run has ended', () => {
  beginFinalize()
  beginFinalize()
  endFinalize()
  expect(isFinalizing()).toBe(true)
  endFinalize()
  endFinalize()
  expect(isFinalizing()).toBe(false)
  beginFinalize()
  expect(isFinalizing()).toBe(true)
  endFinalize()
})
