// The state of the Knowledge screen. It outlives the screen, so that a return to it paints at once.

import { create } from 'zustand'
import { SHARED_WIKI } from '../../src/shared/knowledge/page-place.ts'
import { newestOnly } from '../app/late-answers.ts'
import { readFlag, recall, recallText, remember, rememberText, writeFlag } from '../app/remembered.ts'
import { ombrel } from '../ombrel.ts'
import { type KnowledgeState, takeList } from './knowledge-state.ts'
import { ALL, type Segment } from './page-kinds.ts'

const SEGMENT_KEY = 'ombrel.knowledge.segment'
const RECENT_KEY = 'ombrel.knowledge.recent'
const SHOWS_ALL_KEY = 'ombrel.knowledge.showsAllSpaces'

export const useKnowledge = create<KnowledgeState>(() => ({
  pages: null,
  folders: [],
  hasFailed: false,
  // Another one is known to the core, which lets captures land there.
  space: readFlag(SHOWS_ALL_KEY) ? ALL : null,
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
  if (now.space !== before.space) writeFlag(SHOWS_ALL_KEY, now.space === ALL)
  if (now.segment !== before.segment) rememberText(SEGMENT_KEY, now.segment)
  if (now.recents !== before.recents) remember(RECENT_KEY, now.recents)
})

/** Lets captures land in the space that is shown; answers the function that ends it. */
export function followSpace(): () => void {
  const follow = ({ space }: KnowledgeState, before?: KnowledgeState) => {
    if (space === before?.space || space === null || space === ALL || space === SHARED_WIKI) return
    ombrel.wiki.setCaptureWiki(space).catch(() => {})
  }
  follow(useKnowledge.getState())
  return useKnowledge.subscribe(follow)
}

const begin = newestOnly()
let newest: Promise<void> = Promise.resolve()

/** Ends once a list that was asked for now or later has been taken. */
export function loadPages(): Promise<void> {
  newest = load()
  return newest
}

async function load(): Promise<void> {
  const isNewest = begin()
  const take = await readList()
  // An older list may still have what has been deleted since. It is better than none.
  if (isNewest() || !useKnowledge.getState().pages) take()
  if (!isNewest()) await newest
}

/** Ends when the list that is being read has been taken. */
export function whenListed(): Promise<void> {
  return newest
}

async function readList(): Promise<() => void> {
  try {
    const [pages, folders, captureWiki] = await Promise.all([
      ombrel.wiki.list(),
      ombrel.wiki.listWikis().catch(() => []),
      ombrel.wiki.getCaptureWiki().catch(() => ''),
    ])
    return () => useKnowledge.setState((state) => takeList(state, pages, folders, captureWiki))
  } catch {
    return () => useKnowledge.setState({ hasFailed: true })
  }
}
