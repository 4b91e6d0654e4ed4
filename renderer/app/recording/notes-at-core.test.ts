/*
 * Plays a core and two windows in one process, under fake timers, and lets three writers add lines
 * to the same notes at random moments. Each message is delayed at random, so saves, answers and
 * pushes overlap in a different way for each seed. At the end the core and both windows must
 * agree.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { joinText } from '../../../src/shared/words/merge-texts.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'
import { meetingRecord } from '../../testing/meeting-record.ts'

const ID = '2026-10-05/09-00-00_sync'
const SECOND = 1000

beforeEach(() => {
  vi.useFakeTimers()
  installFakeStorage()
})

/** Returns a source of random numbers that are the same in each run, so that a failure can be repeated. */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    // The product stays below 2 ** 53, so the arithmetic is exact. The result is at least 0 and
    // below 1.
    state = (state * 1664525 + 1013904223) % 2 ** 32
    return state / 2 ** 32
  }
}

/** A core with two windows. Messages between them take up to 50 ms and keep their order. */
async function openWindows(random: () => number) {
  let stored = 'Agenda'
  const pushNotes: ((text: string) => void)[] = []
  const change = (text: string, by?: number) => {
    stored = text
    // The window that saved gets an answer instead of a push. Without `by`, as when the assistant
    // writes, both windows get the push.
    for (const [window, push] of pushNotes.entries()) if (window !== by) push(text)
  }
  const createConnection = () => {
    let last = 0
    return (arrive: () => void) => {
      // Never earlier than the message before: if one is due at 40 ms, another sent at 10 ms with
      // a delay of 5 also waits until 40.
      last = Math.max(last, Date.now() + random() * 50)
      setTimeout(arrive, last - Date.now())
    }
  }
  const openWindow = (window: number) => {
    const [toCore, toPage] = [createConnection(), createConnection()]
    // `text` is read when the core answers, not when the answer arrives, so it may be outdated by
    // then.
    const answer = (done: (text: string) => void, text = stored) => toPage(() => done(text))
    const core = installFakeCore({
      'meetings:get': () => meetingRecord({ id: ID }),
      'recording:readNotes': () => new Promise((done) => toCore(() => answer(done))),
      'recording:saveNotes': (_, text, known) =>
        new Promise((done) =>
          toCore(() => {
            change(joinText(known, text, stored), window)
            // The core takes a while to answer, and the answer includes what others wrote
            // meanwhile.
            setTimeout(answer, random() * 50, done)
          }),
        ),
    })
    pushNotes[window] = (text) => toPage(() => core.push('recording:notesChanged', { id: ID, text }))
    // The next imports load fresh modules, so each window has its own state and its own core
    // connection.
    vi.resetModules()
  }

  openWindow(0)
  const pad = await import('../../live/notes/notes.ts')
  pad.followNotes()
  pad.openNotes(ID)
  openWindow(1)
  const { typeNotes } = await import('../../meetings/page/editing/notes-edit.ts')
  const { usePage } = await import('../../meetings/page/page-state.ts')
  const { openPage } = await import('../../meetings/page/open-page.ts')
  openPage(ID)
  await vi.advanceTimersByTimeAsync(SECOND)

  // In the same order as `write`: each writer continues the text that it sees itself.
  const shown = () => [stored, pad.useNotes.getState().notes, usePage.getState().notes ?? '']
  return { shown, write: [change, pad.onNotesChange, typeNotes] }
}

test('when two windows and the assistant write notes at the same time, both windows show every line once', async () => {
  for (let seed = 1; seed <= 100; seed++) {
    const random = createRandom(seed)
    const { shown, write } = await openWindows(random)
    const lines = ['Agenda']
    while (lines.length < 12) {
      await vi.advanceTimersByTimeAsync(random() * SECOND)
      const writer = Math.floor(random() * write.length)
      lines.push(`Line ${lines.length}`)
      write[writer]!(`${shown()[writer]}\n${lines.at(-1)}`)
    }
    await vi.advanceTimersByTimeAsync(5 * SECOND)
    const [stored = '', ...windows] = shown()
    // The seed is compared too, so that a failure names it. Lines may be merged in another order,
    // hence the sorting.
    expect([seed, stored.split('\n').toSorted()]).toEqual([seed, lines.toSorted()])
    expect(windows).toEqual([stored, stored])
  }
})
