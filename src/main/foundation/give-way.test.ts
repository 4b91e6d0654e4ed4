import { expect, test, vi } from 'vitest'
import { givingWay } from './give-way.ts'

test('many loops at once hold other work up no longer than one', async () => {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  let [longest, last, isDone] = [0, 0, false]
  const doOtherWork = () => {
    longest = Math.max(longest, now - last)
    last = now
    if (!isDone) setImmediate(doOtherWork)
  }
  const loop = async () => {
    const giveWay = givingWay()
    for (let file = 0; file < 100; file++) {
      now++
      await giveWay()
    }
  }
  setImmediate(doOtherWork)
  await Promise.all(Array.from({ length: 10 }, loop))
  isDone = true
  expect(now).toBe(1000)
  // At the beginning, each loop reads one file.
  expect(longest).toBeLessThanOrEqual(15)
})
