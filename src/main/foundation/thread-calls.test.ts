/*
 * Checks against a real worker thread how calls end for the core when the thread hangs or the
 * system refuses something.
 */
import { Worker } from 'node:worker_threads'
import { afterEach, expect, test, vi } from 'vitest'
import { callThread } from './thread-calls.ts'

interface Calls {
  hang(): void
  open(path: string): void
  workFor(ms: number): Promise<string>
}

const SCRIPT = `
  import('${import.meta.resolve('./thread-calls.ts')}').then(({ answerCalls }) => answerCalls({
    hang() { for (;;); },
    open: process.getBuiltinModule('fs').openSync,
    workFor: (ms) => new Promise((done) => setTimeout(done, ms, 'done')),
  }))`

const MINUTE_MS = 60_000

afterEach(() => void vi.useRealTimers())

test('a thread that hangs is ended after a while, and everybody who waits for it is told', async () => {
  // Only the intervals of the core are faked, which count the silence. The worker has timers of
  // its own, so `workFor` takes real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const thread = callThread<Calls>(new Worker(SCRIPT, { eval: true, execArgv: [] }))
  expect(await thread.call('workFor', 1)).toBe('done')
  // No call is waiting, so the watch is cleared and ten silent minutes don't end the thread.
  vi.advanceTimersByTime(10 * MINUTE_MS)
  expect(thread.hasEnded()).toBe(false)

  const calls = Promise.allSettled([thread.call('hang'), thread.call('workFor', 1)])
  // Six steps of 10 s bring the count to 6, which isn't yet more than `MOST_SILENT`. The seventh,
  // in the next minute, closes the thread.
  vi.advanceTimersByTime(MINUTE_MS)
  expect(thread.hasEnded()).toBe(false)
  vi.advanceTimersByTime(MINUTE_MS)
  expect((await calls).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(thread.hasEnded()).toBe(true)
})

test('the core learns why the system has refused something to a thread', async () => {
  const thread = callThread<Calls>(new Worker(SCRIPT, { eval: true, execArgv: [] }))
  const refused = { code: 'ENOENT', syscall: 'open', path: '/nowhere' }
  await expect(thread.call('open', '/nowhere')).rejects.toMatchObject(refused)
  thread.close()
})
