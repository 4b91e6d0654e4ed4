/*
 * Checks the timing of the palette state against a fake core and fake timers, without drawing
 * anything. Each search stays open until a test answers it by its index, so answers can arrive
 * late or in the wrong order. The state module keeps its timer and flags in module variables, so
 * every test loads a fresh copy of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PaletteAction, PaletteResult } from '../../src/shared/contract/palette.ts'
import { installFakeCore } from '../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let palette: typeof import('./palette-state.ts')
let actions: PaletteAction['kind'][]
let searches: { query: string; found: PromiseWithResolvers<PaletteResult[]> }[]

beforeEach(async () => {
  vi.resetModules()
  vi.useFakeTimers()
  searches = []
  actions = []
  core = installFakeCore({
    'palette:search': (query) => {
      const found = Promise.withResolvers<PaletteResult[]>()
      searches.push({ query, found })
      return found.promise
    },
    'palette:action': ({ kind }) => void actions.push(kind),
  })
  palette = await import('./palette-state.ts')
  // Normally the view does this. Without it, pushing `palette:show` would reset nothing.
  palette.followOpenings()
})
afterEach(() => vi.useRealTimers())

const titles = () => palette.usePalette.getState().hits.map(({ title }) => title)
/**
 * Advancing by 0 ms lets the code that awaits the search run before the test goes on.
 */
const answer = async (search: number, ...found: string[]) => {
  const hits = found.map((title) => ({
    title,
    wiki: 'default',
    relPath: title,
    section: 'wiki',
    snippet: '',
  }))
  searches[search]!.found.resolve(hits)
  await vi.advanceTimersByTimeAsync(0)
}

test('the search starts when the user pauses, and the old results stay until the newest ones come', async () => {
  // Each text cancels the timer of the one before, so four inputs lead to one search, for the
  // trimmed last text.
  for (const typed of ['p', 'pr', ' pri', ' pricing ']) palette.typeText(typed)
  await vi.advanceTimersByTimeAsync(150)
  expect(searches.map(({ query }) => query)).toEqual(['pricing'])
  await answer(0, 'Pricing')

  palette.typeText('pilot')
  await vi.advanceTimersByTimeAsync(150)
  palette.typeText('pilots')
  await vi.advanceTimersByTimeAsync(150)
  // The newer search is answered first; the older answer must not replace it.
  await answer(2, 'Pilots')
  await answer(1, 'Pilot')
  expect(titles()).toEqual(['Pilots'])

  palette.typeText('pilots in')
  expect(titles()).toEqual(['Pilots'])
  // Trimmed, this is too short to search for. It empties the list and cancels the timer of "pilots
  // in", which is why there are still three searches.
  palette.typeText(' p ')
  await vi.advanceTimersByTimeAsync(150)
  expect(titles()).toEqual([])
  expect(searches).toHaveLength(3)
})

test('the palette is empty each time it opens, even if a search was still running', async () => {
  palette.typeText('pricing')
  await vi.advanceTimersByTimeAsync(150)
  // Now one search is running and another is waiting, and opening the palette has to drop both.
  palette.typeText('pricing of')
  core.push('palette:show')
  await answer(0, 'Pricing')
  await vi.advanceTimersByTimeAsync(150)
  expect(palette.usePalette.getState()).toMatchObject({ typed: '', hits: [] })
  expect(searches).toHaveLength(1)
})

test('a second click before the palette is hidden is ignored', () => {
  palette.runAction({ kind: 'clipboard' })
  palette.runAction({ kind: 'clipboard' })
  core.push('palette:show')
  palette.runAction({ kind: 'snap' })
  expect(actions).toEqual(['clipboard', 'snap'])
})

test('Enter during a search opens the first result when it comes, or asks Ombrel if there is none', async () => {
  const opened: unknown[] = []
  core.answers['palette:action'] = (action) => void opened.push(action)
  for (const found of [['Pricing'], []]) {
    core.push('palette:show')
    palette.typeText('pricing')
    // The first Enter starts the waiting search at once. The second finds no timer and must not
    // start another.
    expect([palette.pressKey('Enter'), palette.pressKey('Enter')]).toEqual([true, true])
    await answer(searches.length - 1, ...found)
    await vi.advanceTimersByTimeAsync(150)
  }
  expect(opened).toEqual([
    { kind: 'open', wiki: 'default', relPath: 'Pricing' },
    { kind: 'ask', query: 'pricing' },
  ])
  expect(searches).toHaveLength(2)

  // Typing on cancels the Enter. After an arrow key, Enter picks the highlighted row as usual.
  core.push('palette:show')
  // Enter sends this search, so it has index 2, but the next text makes its answer obsolete.
  palette.typeText('gates')
  palette.pressKey('Enter')
  palette.typeText('gates of')
  await answer(2, 'Gates')
  expect([palette.pressKey('ArrowDown'), palette.pressKey('Enter'), opened.length]).toEqual([false, false, 2])
})
