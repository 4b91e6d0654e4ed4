// What the Knowledge screen shows, and how each thing that happens changes it. The user, links, searches from other
// screens and added documents all act on this one state, so the rules that hold between its parts stand here alone.

import type { PagePlace, WikiPageMeta } from '../../src/shared/contract/knowledge.ts'
import { COMMON_WIKI, pageKey, SHARED_WIKI, samePage } from '../../src/shared/knowledge/page-place.ts'
import { byCharacters } from '../../src/shared/text.ts'
import { ALL, inSegment, type Segment } from './page-kinds.ts'

export interface KnowledgeState {
  /** Of all wikis, the latest change first; null until a list came. */
  pages: WikiPageMeta[] | null
  /** The wikis' names, empty ones included. */
  folders: string[]
  /** The last list could not be read. */
  hasFailed: boolean
  /** The wiki that is shown, or ALL; null until a list came. */
  space: string | null
  segment: Segment
  query: string
  selected: WikiPageMeta | null
  /** A word that the opened page should scroll to. */
  locate: string | null
  /** The keys of the pages opened last, the latest first. */
  recents: string[]
}

export type Change = Partial<KnowledgeState>

/** Everybody has these two; without any other there is nothing to choose. */
const BUILT_IN_SPACES = [COMMON_WIKI, 'work']

export function spacesOf({ pages, folders }: Pick<KnowledgeState, 'pages' | 'folders'>): string[] {
  return [...new Set([...folders, ...(pages ?? []).map(({ wiki }) => wiki)])].sort(byCharacters)
}

/** Those that are not other people's. */
export function ownSpacesOf(known: Pick<KnowledgeState, 'pages' | 'folders'>): string[] {
  return spacesOf(known).filter((space) => space !== SHARED_WIKI)
}

/** Where a page of somebody else can be copied to: also whoever has no page yet has a place for the first one. */
export function copyTargets(ownSpaces: string[]): string[] {
  return ownSpaces.length > 0 ? ownSpaces : [COMMON_WIKI]
}

export function hasCustomSpaces(spaces: string[]): boolean {
  return spaces.some((space) => !BUILT_IN_SPACES.includes(space))
}

/** Where something new goes while this space is shown. */
export function targetSpace(space: string | null): string {
  return space === null || space === ALL || space === SHARED_WIKI ? COMMON_WIKI : space
}

export function takeList(
  state: KnowledgeState,
  pages: WikiPageMeta[],
  folders: string[],
  captureWiki: string,
): Change {
  const spaces = spacesOf({ pages, folders })
  const first = spaces.includes(captureWiki) ? captureWiki : (pages[0]?.wiki ?? folders[0] ?? null)
  // Its folder can have been deleted meanwhile.
  const isThere = state.space !== null && [ALL, SHARED_WIKI, ...spaces].includes(state.space)
  const { selected } = state
  const listed = pages.find((page) => samePage(page, selected))
  const isTakenBack = selected?.wiki === SHARED_WIKI && !listed && findPage(state, selected) !== undefined
  return {
    // The same list stays the same object: most of the time nothing has changed, and ten thousand rows stay as they are.
    pages: isSameList(pages, state.pages) ? state.pages : pages,
    folders,
    hasFailed: false,
    space: allowed(isThere ? state.space : first, spaces),
    // The same record stays the same object, so that the page view reads only what has changed.
    selected: listed && JSON.stringify(listed) !== JSON.stringify(selected) ? listed : selected,
    ...(isTakenBack && CLOSED),
  }
}

function isSameList(pages: WikiPageMeta[], known: WikiPageMeta[] | null): boolean {
  return (
    pages.length === known?.length &&
    pages.every((page, at) => samePage(page, known[at]!) && page.mtime === known[at]!.mtime)
  )
}

/** Without spaces of the user's own nothing says which one is shown, so it is all of them. */
function allowed(space: string | null, spaces: string[]): string | null {
  return space === null || space === SHARED_WIKI || hasCustomSpaces(spaces) ? space : ALL
}

const CLOSED = { selected: null, locate: null }

export function showSpace(space: string): Change {
  return { space, ...CLOSED }
}

export function showSegment(state: KnowledgeState, segment: Segment): Change {
  return segment === state.segment ? {} : { segment, ...CLOSED }
}

const RECENTS = 12

export function openPage(state: KnowledgeState, page: WikiPageMeta, locate: string | null = null): Change {
  const key = pageKey(page)
  const recents = [key, ...state.recents.filter((other) => other !== key)].slice(0, RECENTS)
  return {
    // A hit of the search knows more of its page than the list does.
    selected: findPage(state, page) ?? page,
    locate,
    recents,
    // The graph takes the page's place.
    segment: state.segment === 'graph' ? 'wiki' : state.segment,
  }
}

/** Opens a page that the list may not be showing, and its place in the list with it. */
export function revealPage(state: KnowledgeState, page: WikiPageMeta): Change {
  return {
    ...openPage(state, page),
    segment: inSegment(page, 'docs') ? 'docs' : 'wiki',
    // Whoever sees all spaces goes on seeing them, and captures land where they did.
    space: state.space === ALL ? ALL : allowed(page.wiki, spacesOf(state)),
    query: '',
  }
}

/** Shows the pages of a space, as when others have shared some with the user. */
export function revealSpace(space: string): Change {
  return { ...showSpace(space), segment: 'wiki', query: '' }
}

export function findPage({ pages }: KnowledgeState, place: PagePlace): WikiPageMeta | undefined {
  return pages?.find((page) => samePage(page, place))
}

export function removePage(state: KnowledgeState, place: PagePlace): Change {
  const pages = state.pages?.filter((page) => !samePage(page, place)) ?? null
  return samePage(state.selected, place) ? { pages, ...CLOSED } : { pages }
}

/** Changes what is known of a page until the core's next list. */
export function changePage(state: KnowledgeState, place: PagePlace, change: Partial<WikiPageMeta>): Change {
  const changed = (page: WikiPageMeta) => (samePage(page, place) ? { ...page, ...change } : page)
  return {
    pages: state.pages?.map(changed) ?? null,
    selected: state.selected && changed(state.selected),
  }
}
