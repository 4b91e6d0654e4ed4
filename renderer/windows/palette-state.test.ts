import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PaletteAction, PaletteResult } from '../../src/shared/contract/knowledge.ts'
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
  palette.followOpenings()
})
afterEach(() => vi.useRealTimers())

const titles = () => palette.usePalette.getState().hits.map(({ title }) => title)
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

test('looks only for what stands still, and keeps what it found until the newest answer comes', async () => {
  for (const typed of ['p', 'pr', ' pri', ' pricing ']) palette.type(typed)
  await vi.advanceTimersByTimeAsync(150)
  expect(searches.map(({ query }) => query)).toEqual(['pricing'])
  await answer(0, 'Pricing')

  palette.type('pilot')
  await vi.advanceTimersByTimeAsync(150)
  palette.type('pilots')
  await vi.advanceTimersByTimeAsync(150)
  await answer(2, 'Pilots')
  await answer(1, 'Pilot')
  expect(titles()).toEqual(['Pilots'])

  palette.type('pilots in')
  expect(titles()).toEqual(['Pilots'])
  palette.type(' p ')
  await vi.advanceTimersByTimeAsync(150)
  expect(titles()).toEqual([])
  expect(searches).toHaveLength(3)
})

test('begins afresh each time it is opened, whatever was under way', async () => {
  palette.type('pricing')
  await vi.advanceTimersByTimeAsync(150)
  palette.type('pricing of')
  core.push('palette:show')
  await answer(0, 'Pricing')
  await vi.advanceTimersByTimeAsync(150)
  expect(palette.usePalette.getState()).toMatchObject({ typed: '', hits: [] })
  expect(searches).toHaveLength(1)
})

test('a second click, before the core has hidden the palette, does nothing more', () => {
  palette.act({ kind: 'clipboard' })
  palette.act({ kind: 'clipboard' })
  core.push('palette:show')
  palette.act({ kind: 'snap' })
  expect(actions).toEqual(['clipboard', 'snap'])
})

test('Enter right after the last letter opens the first page that is found for it, or asks when there is none', async () => {
  const opened: unknown[] = []
  core.answers['palette:action'] = (action) => void opened.push(action)
  for (const found of [['Pricing'], []]) {
    core.push('palette:show')
    palette.type('pricing')
    expect([palette.press('Enter'), palette.press('Enter')]).toEqual([true, true])
    await answer(searches.length - 1, ...found)
    await vi.advanceTimersByTimeAsync(150)
  }
  expect(opened).toEqual([
    { kind: 'open', wiki: 'default', relPath: 'Pricing' },
    { kind: 'ask', query: 'pricing' },
  ])
  expect(searches).toHaveLength(2)

  // Whoever chooses a row means that row, and whoever types on means nothing yet.
  core.push('palette:show')
  palette.type('gates')
  palette.press('Enter')
  palette.type('gates of')
  await answer(2, 'Gates')
  expect([palette.press('ArrowDown'), palette.press('Enter'), opened.length]).toEqual([false, false, 2])
})
