/*
 * Checks with fake timers that `inGesture` tries again after a refusal, and gives up in the end.
 */
import { expect, test, vi } from 'vitest'
import { inGesture, watchGestures } from './gesture.ts'

test('what the browser refuses is tried again for a second, and not while the user types on', async () => {
  vi.useFakeTimers()
  const page = new EventTarget()
  watchGestures(page)
  const press = () => page.dispatchEvent(new Event('keydown'))
  const openTab = vi.fn(async () => 'open').mockRejectedValueOnce('blocked')
  press()
  const opening = inGesture(openTab)
  await vi.advanceTimersByTimeAsync(100)
  expect(await opening).toBe('open')

  openTab.mockRejectedValue('blocked')
  press()
  const refused = inGesture(openTab).catch((reason) => reason)
  // A press every 200 ms keeps retry timers pending, so only the limit of 1000 ms since the start
  // can end the attempts.
  setInterval(press, 200)
  await vi.advanceTimersByTimeAsync(1500)
  openTab.mockResolvedValue('open')
  await vi.advanceTimersByTimeAsync(1500)
  expect(await refused).toBe('blocked')
})
