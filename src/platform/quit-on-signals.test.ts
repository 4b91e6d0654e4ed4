import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { quitOnSignals } from './quit-on-signals.ts'

const heard = new Map<unknown, () => void>()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(process, 'on').mockImplementation((signal, listener) => {
    heard.set(signal, listener as () => void)
    return process
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('Ctrl+C asks the application to quit once, however often the signal arrives, and ends it when pressed again soon', () => {
  const terminal = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  const done: string[] = []
  quitOnSignals({ quit: () => done.push('quit'), exit: (code) => done.push(`exit ${code}`) })
  expect(() => process.stderr.emit('error', new Error('The terminal was closed'))).not.toThrow()
  const press = () => {
    for (const signal of ['SIGINT', 'SIGINT', 'SIGTERM']) heard.get(signal)!()
  }
  press()
  expect(done).toEqual(['quit'])
  vi.advanceTimersByTime(60_000)
  // The application is still running, and its question is in a window that the user may not see.
  expect(terminal).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('see its window'))
  press()
  expect(done).toEqual(['quit', 'quit'])
  vi.advanceTimersByTime(3000)
  heard.get('SIGINT')!()
  expect(done).toEqual(['quit', 'quit', 'exit 1'])
})
