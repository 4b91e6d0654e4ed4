/*
 * Checks when edits reach the storage, using a fake clock, a fake storage and a bare EventTarget
 * as the window.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { installFakeStorage } from '../testing/fake-storage.ts'
import { rememberEdits } from './unsaved-edits.ts'

afterEach(() => void vi.useRealTimers())

test('edits are stored at each letter, less often when storing is slow, and always before the page closes', () => {
  // `performance` is faked too, because the time a write takes decides whether the next one has to
  // wait.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const stored = installFakeStorage()
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  const { keepEdits, forgetEdits } = rememberEdits<{ text: string }>('edits')
  const kept = () => JSON.parse(stored.get('edits') ?? 'null')?.[0][1].text

  keepEdits('a', { text: 'one' })
  expect(kept()).toBe('one')

  const { setItem } = localStorage
  localStorage.setItem = (key, value) => {
    // Makes each write last 50 ms on the fake clock. 'two' is still written at once, since the
    // write before it took no time; 'three' then waits 50 × 20 = 1000 ms.
    vi.advanceTimersByTime(50)
    setItem(key, value)
  }
  keepEdits('a', { text: 'two' })
  keepEdits('a', { text: 'three' })
  expect(kept()).toBe('two')
  vi.advanceTimersByTime(1000)
  expect(kept()).toBe('three')
  keepEdits('a', { text: 'four' })
  page.dispatchEvent(new Event('pagehide'))
  expect(kept()).toBe('four')
  // Nothing waits any more, so a second pagehide must leave alone what another tab has stored.
  const ofNextTab = JSON.stringify([['a', { text: 'five' }]])
  stored.set('edits', ofNextTab)
  page.dispatchEvent(new Event('pagehide'))
  expect(kept()).toBe('five')
  forgetEdits('a')
  vi.advanceTimersByTime(1000)
  expect(kept()).toBeUndefined()
})

test('the storage is not written when an edit is forgotten that was not kept', () => {
  const stored = installFakeStorage()
  vi.stubGlobal('window', new EventTarget())
  const { keepEdits, forgetEdits } = rememberEdits<{ text: string; picture: string }>('edits')
  keepEdits('a', { picture: 'data:x' })
  // With the storage emptied, any write by forgetEdits would show up as an entry.
  stored.clear()
  forgetEdits('a', ['text'])
  expect(stored.size).toBe(0)
  forgetEdits('a', ['picture'])
  keepEdits('b', { text: 'one' })
  expect(stored.get('edits')).toBe('[["b",{"text":"one"}]]')
})
