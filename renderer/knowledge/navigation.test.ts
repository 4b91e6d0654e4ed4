import { beforeEach, expect, test, vi } from 'vitest'
import type { WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'
import type { KnowledgeState } from './knowledge-state.ts'

const stored = installFakeStorage({
  'ombrel.knowledge.segment': 'docs',
  'ombrel.knowledge.recent': '["work/a", 3, "work/b"]',
})
const core = installFakeCore({})
const { useApp } = await import('../app/store.ts')
const { followNavigation, openPlace } = await import('./navigation.ts')
const { canChooseSpace, openPage, ownSpacesOf, removePage, revealPage, showSpace, spacesOf } = await import(
  './knowledge-state.ts'
)
const { createSpace } = await import('./page-actions.ts')
const { saveCapturesInShownSpace, loadPages, useKnowledge } = await import('./known-pages.ts')
const { ALL_SPACES } = await import('./page-kinds.ts')

function page(wiki: string, relPath: string, more: Partial<WikiPageMeta> = {}): WikiPageMeta {
  const section = relPath.split('/').slice(0, -1).join('/')
  return { wiki, section, relPath, title: relPath, mtime: 1, ...more }
}

const NOTE = page('work', 'wiki/note.md')
const SNAP = page('work', 'raw/doc/snap.md', { via: 'snap' })
const FILE = page('work', 'raw/doc/plan.md', { via: 'file', source: 'plan.pdf' })
const TRIP = page('personal', 'wiki/trip.md')

const atStart = useKnowledge.getState()
const captureWikis: unknown[] = []
saveCapturesInShownSpace()
let pages: WikiPageMeta[]

beforeEach(() => {
  pages = [NOTE, SNAP, FILE, TRIP]
  core.asked.length = 0
  core.said.length = 0
  captureWikis.length = 0
  core.answers['wiki:list'] = () => pages
  core.answers['wiki:wikis'] = () => ['default', 'personal', 'work']
  core.answers['wiki:getCaptureWiki'] = () => 'personal'
  core.answers['wiki:setCaptureWiki'] = ({ wiki }) => void captureWikis.push(wiki)
  useKnowledge.setState(atStart, true)
})

const lists = () => core.asked.filter((channel) => channel === 'wiki:list').length

test('begins with the segment and recent pages of last time, in the space where captures are saved', async () => {
  expect(useKnowledge.getState()).toMatchObject({
    segment: 'docs',
    recents: ['work/a', 'work/b'],
    space: null,
  })
  await loadPages()
  expect(useKnowledge.getState()).toMatchObject({ pages, space: 'personal' })
})

test('still shows all spaces after a restart', async () => {
  await loadPages()
  useKnowledge.setState(showSpace(ALL_SPACES))
  vi.resetModules()
  const restarted = await import('./known-pages.ts')
  await restarted.loadPages()
  expect(restarted.useKnowledge.getState().space).toBe(ALL_SPACES)
})

test('shows another space when the one that was shown is gone', async () => {
  await loadPages()
  useKnowledge.setState({ space: 'travel' })
  await loadPages()
  expect(useKnowledge.getState().space).toBe('personal')
})

test('shows all spaces to users without one of their own, and does not change where captures are saved', async () => {
  pages = [NOTE]
  core.answers['wiki:wikis'] = () => ['default', 'work']
  await loadPages()
  useApp.getState().openWikiPage('work', NOTE.relPath)
  const end = followNavigation()
  await vi.waitFor(() => expect(useKnowledge.getState().selected).toEqual(NOTE))
  end()
  expect(useKnowledge.getState().space).toBe('*')
  expect(ownSpacesOf(useKnowledge.getState())).toEqual(['default', 'work'])
  expect(captureWikis).toEqual([])
})

test.each([
  ['before the first meeting', []],
  ['after it', ['work']],
])('a new space that is called "Work" can be chosen, %s, and also after a restart', async (_, folders) => {
  pages = []
  let wikis = ['default', ...folders]
  core.answers['wiki:wikis'] = () => wikis
  core.answers['wiki:getCaptureWiki'] = () => String(captureWikis.at(-1) ?? 'default')
  core.answers['wiki:create'] = () => {
    if (folders.length > 0) throw new Error('A wiki named "work" already exists')
    wikis = ['default', 'work']
    return 'work'
  }
  await loadPages()
  const isOffered = (state: KnowledgeState) => canChooseSpace(state, spacesOf(state))
  expect(isOffered(useKnowledge.getState())).toBe(false)
  expect(await createSpace('Work ')).toBe(true)
  await loadPages()
  expect([useKnowledge.getState().space, isOffered(useKnowledge.getState())]).toEqual(['work', true])
  vi.resetModules()
  const restarted = await import('./known-pages.ts')
  await restarted.loadPages()
  const state = restarted.useKnowledge.getState()
  expect([state.space, isOffered(state)]).toEqual(['work', true])
})

test('shows all spaces when the first page of a new user comes from somebody else', async () => {
  pages = [page('shared', 'a1b2/plan.md')]
  core.answers['wiki:wikis'] = () => ['shared']
  await loadPages()
  expect(useKnowledge.getState().space).toBe(ALL_SPACES)
})

test('opens a page in the segment and space that list it, and clears the search', async () => {
  await loadPages()
  const end = followNavigation()
  for (const [wanted, segment] of [
    [SNAP, 'docs'],
    [FILE, 'wiki'],
    [TRIP, 'wiki'],
  ] as const) {
    useKnowledge.setState({ query: 'something' })
    useApp.getState().openWikiPage(wanted.wiki, wanted.relPath)
    await vi.waitFor(() => expect(useKnowledge.getState().selected).toEqual(wanted))
    expect(useKnowledge.getState()).toMatchObject({ segment, space: wanted.wiki, query: '' })
  }
  end()
  expect(lists()).toBe(1)
  expect(captureWikis.at(-1)).toBe('personal')
  expect(useKnowledge.getState().recents.slice(0, 2)).toEqual([
    'personal/wiki/trip.md',
    'work/raw/doc/plan.md',
  ])
  expect(JSON.parse(stored.get('ombrel.knowledge.recent')!)).toEqual(useKnowledge.getState().recents)
})

test('reads the list once more for a page that it does not contain, and says when the page is gone', async () => {
  const end = followNavigation()
  await loadPages()
  const fresh = page('work', 'wiki/fresh.md')
  pages = [fresh, ...pages]
  useApp.getState().openWikiPage('work', fresh.relPath)
  await vi.waitFor(() => expect(useKnowledge.getState().selected).toEqual(fresh))
  expect(lists()).toBe(2)

  useApp.getState().openWikiPage('work', 'wiki/gone.md')
  await vi.waitFor(() => expect(core.said).toEqual(["That page isn't in Knowledge any more"]))
  expect(lists()).toBe(3)
  expect(useKnowledge.getState().selected).toEqual(fresh)
  end()
})

test('opens a new page, not the one that lay in its place until another program moved it', async () => {
  const place = { wiki: 'work', relPath: 'wiki/plan.md' }
  const moved = page('work', 'wiki/2026/plan.md', { movedFrom: place })
  pages = [moved]
  await loadPages()
  await openPlace(place)
  expect(useKnowledge.getState().selected).toEqual(moved)
  const fresh = page('work', place.relPath)
  pages = [fresh, moved]
  await openPlace(place)
  expect(useKnowledge.getState().selected).toEqual(fresh)
})

test('opens the page of the last link when two are followed quickly', async () => {
  const end = followNavigation()
  useApp.getState().openWikiPage('work', 'wiki/gone.md')
  useApp.getState().openWikiPage('work', NOTE.relPath)
  await loadPages()
  await vi.waitFor(() => expect(useKnowledge.getState().selected).toEqual(NOTE))
  end()
  expect(core.said).toEqual([])
})

test('shows the searches and spaces that other screens ask for', async () => {
  await loadPages()
  useKnowledge.setState((state) => openPage(state, NOTE))
  useApp.getState().openWikiSearch('pricing')
  const end = followNavigation()
  expect(useKnowledge.getState()).toMatchObject({ query: 'pricing', selected: NOTE })
  useApp.getState().openWikiSearch(TRIP.title.toUpperCase())
  expect(useKnowledge.getState().selected).toEqual(TRIP)
  useApp.setState({ wikiScopeSeed: 'shared' })
  end()
  expect(useKnowledge.getState()).toMatchObject({
    query: '',
    selected: null,
    space: 'shared',
    segment: 'wiki',
  })
  expect(useApp.getState()).toMatchObject({ wikiFocus: null, wikiSearchSeed: null, wikiScopeSeed: null })
})

test('goes on showing all spaces when a page opens, and closes a page that is deleted', async () => {
  await loadPages()
  useKnowledge.setState({ space: '*' })
  useKnowledge.setState((state) => revealPage(state, TRIP))
  expect(useKnowledge.getState()).toMatchObject({ space: '*', selected: TRIP })
  useKnowledge.setState((state) => removePage(state, TRIP))
  expect(useKnowledge.getState()).toMatchObject({ pages: [NOTE, SNAP, FILE], selected: null })
})

test('keeps the last list when the next one cannot be read', async () => {
  await loadPages()
  core.answers['wiki:list'] = () => Promise.reject(new Error('EIO'))
  await loadPages()
  expect(useKnowledge.getState()).toMatchObject({ pages, hasFailed: true })
})
