// Keeps the state of the Knowledge screen, and reads the list of pages. The state stays when the user leaves the screen, so that
// everything is shown at once when they come back.

import { create } from 'zustand'
import type { Texts } from '../../src/shared/interface-language.ts'
import { SHARED_WIKI } from '../../src/shared/knowledge/page-place.ts'
import { newestOnly } from '../app/late-answers.ts'
import { readFlag, recall, recallText, remember, rememberText, writeFlag } from '../app/remembered.ts'
import { ombrel } from '../ombrel.ts'
import { followMovedPages } from './drafts.ts'
import { type KnowledgeState, takeList } from './knowledge-state.ts'
import { ALL_SPACES, type Segment } from './page-kinds.ts'

const SEGMENT_KEY = 'ombrel.knowledge.segment'
const RECENT_KEY = 'ombrel.knowledge.recent'
const SHOWS_ALL_KEY = 'ombrel.knowledge.showsAllSpaces'
const HAS_ADDED_KEY = 'ombrel.knowledge.hasAddedSpace'

/** What the screen says when the list of pages or the graph can't be read. */
export const UNREADABLE: Texts = { en: "Couldn't read your knowledge base.", zh: '没能读取知识库。' }

export const useKnowledge = create<KnowledgeState>(() => ({
  pages: null,
  folders: [],
  hasAddedSpace: readFlag(HAS_ADDED_KEY),
  hasFailed: false,
  // Any other space is the one in which captures are saved, which the core tells together with the list.
  space: readFlag(SHOWS_ALL_KEY) ? ALL_SPACES : null,
  segment: recallSegment(),
  query: '',
  selected: null,
  locate: null,
  recents: recallRecents(),
}))

function recallSegment(): Segment {
  const segment = recallText(SEGMENT_KEY)
  return segment === 'docs' || segment === 'graph' ? segment : 'wiki'
}

function recallRecents(): string[] {
  const recents = recall<unknown>(RECENT_KEY)
  return Array.isArray(recents) ? recents.filter((key) => typeof key === 'string').slice(0, 12) : []
}

useKnowledge.subscribe((now, before) => {
  if (now.space !== before.space) writeFlag(SHOWS_ALL_KEY, now.space === ALL_SPACES)
  if (now.hasAddedSpace !== before.hasAddedSpace) writeFlag(HAS_ADDED_KEY, now.hasAddedSpace)
  if (now.segment !== before.segment) rememberText(SEGMENT_KEY, now.segment)
  if (now.recents !== before.recents) remember(RECENT_KEY, now.recents)
})

/** Has captures saved in the space that is shown, also when another one is chosen. Returns the function that ends this. */
export function saveCapturesInShownSpace(): () => void {
  const follow = ({ space }: KnowledgeState, before?: KnowledgeState) => {
    if (space === before?.space || space === null || space === ALL_SPACES || space === SHARED_WIKI) return
    ombrel.wiki.setCaptureWiki(space).catch(() => {})
  }
  follow(useKnowledge.getState())
  return useKnowledge.subscribe(follow)
}

const begin = newestOnly()
let newest: Promise<void> = Promise.resolve()

/** Reads the list of pages. Resolves once this list, or one that was requested later, is in the state. */
export function loadPages(): Promise<void> {
  newest = load()
  return newest
}

async function load(): Promise<void> {
  const isNewest = begin()
  const take = await readList()
  // A list that was requested before the newest one may contain pages that are deleted by now. It is only used if there is none
  // yet.
  if (isNewest() || !useKnowledge.getState().pages) take()
  if (!isNewest()) await newest
}

/** Resolves once the list that is being read is in the state. */
export function whenListed(): Promise<void> {
  return newest
}

/** Returns the function that puts the list into the state, or the fact that it could not be read. */
async function readList(): Promise<() => void> {
  try {
    const [pages, folders, captureWiki] = await Promise.all([
      ombrel.wiki.list(),
      ombrel.wiki.listWikis().catch(() => []),
      ombrel.wiki.getCaptureWiki().catch(() => ''),
    ])
    return () => {
      followMovedPages(pages)
      useKnowledge.setState((state) => takeList(state, pages, folders, captureWiki))
    }
  } catch {
    return () => useKnowledge.setState({ hasFailed: true })
  }
}
