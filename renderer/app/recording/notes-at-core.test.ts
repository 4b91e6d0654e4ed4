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

/** Always the same, so that a failure can be looked at. */
function chances(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1664525 + 1013904223) % 2 ** 32
    return state / 2 ** 32
  }
}

/** The core with two windows, between which messages take their time and keep their order. */
async function openWindows(chance: () => number) {
  let stored = 'Agenda'
  const tell: ((text: string) => void)[] = []
  const change = (text: string, by?: number) => {
    stored = text
    for (const [window, told] of tell.entries()) if (window !== by) told(text)
  }
  const createWay = () => {
    let last = 0
    return (arrive: () => void) => {
      last = Math.max(last, Date.now() + chance() * 50)
      setTimeout(arrive, last - Date.now())
    }
  }
  const openWindow = (window: number) => {
    const [toCore, toPage] = [createWay(), createWay()]
    const answer = (done: (text: string) => void, text = stored) => toPage(() => done(text))
    const core = installFakeCore({
      'meetings:get': () => meetingRecord({ id: ID }),
      'recording:readNotes': () => new Promise((done) => toCore(() => answer(done))),
      'recording:saveNotes': (_, text, known) =>
        new Promise((done) =>
          toCore(() => {
            change(joinText(known, text, stored), window)
            setTimeout(answer, chance() * 50, done)
          }),
        ),
    })
    tell[window] = (text) => toPage(() => core.push('recording:notesChanged', { id: ID, text }))
    vi.resetModules()
  }

  openWindow(0)
  const pad = await import('../../live/notes.ts')
  pad.followNotes()
  pad.openNotes(ID)
  openWindow(1)
  const { typeNotes } = await import('../../meetings/page/editing/edits.ts')
  const { usePage } = await import('../../meetings/page/page-state.ts')
  const { openPage } = await import('../../meetings/page/open-page.ts')
  openPage(ID)
  await vi.advanceTimersByTimeAsync(SECOND)

  const shown = () => [stored, pad.useNotes.getState().notes, usePage.getState().notes ?? '']
  return { shown, write: [change, pad.onNotesChange, typeNotes] }
}

test('what two windows and the assistant write at the same time is all there, once and in both windows', async () => {
  for (let seed = 1; seed <= 100; seed++) {
    const chance = chances(seed)
    const { shown, write } = await openWindows(chance)
    const lines = ['Agenda']
    while (lines.length < 12) {
      await vi.advanceTimersByTimeAsync(chance() * SECOND)
      const writer = Math.floor(chance() * write.length)
      lines.push(`Line ${lines.length}`)
      write[writer]!(`${shown()[writer]}\n${lines.at(-1)}`)
    }
    await vi.advanceTimersByTimeAsync(5 * SECOND)
    const [stored = '', ...windows] = shown()
    expect([seed, stored.split('\n').toSorted()]).toEqual([seed, lines.toSorted()])
    expect(windows).toEqual([stored, stored])
  }
})
