// What the Knowledge screen shows, and how each thing that happens changes this. The user, links, searches from other screens and
// added documents all change this one state, so all rules that connect its parts are kept here.

import type { PagePlace, WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { COMMON_WIKI, pageKey, SHARED_WIKI, samePage } from '../../src/shared/knowledge/page-place.ts'
import { byCharacters } from '../../src/shared/text.ts'
import { ALL_SPACES, inSegment, type Segment } from './page-kinds.ts'

export interface KnowledgeState {
  /** The pages of all wikis, the latest change first; null until the list was read. */
  pages: WikiPageMeta[] | null
  /** The names of all wikis, also of those without pages. */
  folders: string[]
  /** Whether the user has added a space, be it one that every user has. */
  hasAddedSpace: boolean
  /** Whether the list could not be read the last time. */
  hasFailed: boolean
  /** The wiki that is shown, or ALL_SPACES; null until the list was read. */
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

/** The spaces that every user gets, for their meetings. Only those who have added one can choose which space is shown. */
const BUILT_IN_SPACES = [COMMON_WIKI, 'work']

/** Returns the names of all wikis, which the user knows as spaces. */
export function spacesOf({ pages, folders }: Pick<KnowledgeState, 'pages' | 'folders'>): string[] {
  return [...new Set([...folders, ...(pages ?? []).map(({ wiki }) => wiki)])].sort(byCharacters)
}

/** Returns the spaces in which the user can save pages: all but the one with the pages that other people share. */
export function ownSpacesOf(known: Pick<KnowledgeState, 'pages' | 'folders'>): string[] {
  return spacesOf(known).filter((space) => space !== SHARED_WIKI)
}

/** Returns the spaces into which a page that somebody shares can be copied. Users without any space get the common one. */
export function copyTargets(ownSpaces: string[]): string[] {
  return ownSpaces.length > 0 ? ownSpaces : [COMMON_WIKI]
}

export function canChooseSpace(
  { hasAddedSpace }: Pick<KnowledgeState, 'hasAddedSpace'>,
  spaces: string[],
): boolean {
  return hasAddedSpace || spaces.some((space) => !BUILT_IN_SPACES.includes(space))
}

/** Returns the space in which something new is saved while `space` is shown. */
export function targetSpace(space: string | null): string {
  return space === null || space === ALL_SPACES || space === SHARED_WIKI ? COMMON_WIKI : space
}

/** Takes in a list of pages that was just read. `captureWiki` is the wiki in which captures are saved. */
export function takeList(
  state: KnowledgeState,
  pages: WikiPageMeta[],
  folders: string[],
  captureWiki: string,
): Change {
  const spaces = spacesOf({ pages, folders })
  const usual = spaces.includes(captureWiki) ? captureWiki : (pages[0]?.wiki ?? folders[0] ?? null)
  // Otherwise a new user whose first page comes from somebody else would not see their own ones later.
  const first = usual === SHARED_WIKI ? ALL_SPACES : usual
  // The folder of the shown space may have been deleted.
  const isSpaceThere = state.space !== null && [ALL_SPACES, SHARED_WIKI, ...spaces].includes(state.space)
  const { selected } = state
  const listed = selected ? findPage({ pages }, selected) : undefined
  const isNoLongerShared =
    selected?.wiki === SHARED_WIKI && !listed && findPage(state, selected) !== undefined
  return {
    // Most of the time nothing has changed. The list then stays the same object, so that its rows aren't drawn again.
    pages: isSameList(pages, state.pages) ? state.pages : pages,
    folders,
    hasFailed: false,
    space: selectable(state, isSpaceThere ? state.space : first, spaces),
    // An unchanged record stays the same object, so that the page isn't read again.
    selected: listed && JSON.stringify(listed) !== JSON.stringify(selected) ? listed : selected,
    ...(isNoLongerShared && CLOSED),
  }
}

function isSameList(pages: WikiPageMeta[], known: WikiPageMeta[] | null): boolean {
  return (
    pages.length === known?.length &&
    pages.every((page, at) => samePage(page, known[at]!) && page.mtime === known[at]!.mtime)
  )
}

/** Returns all spaces in place of one if the user can't choose between spaces, and so would not see which one is shown. */
function selectable(state: KnowledgeState, space: string | null, spaces: string[]): string | null {
  return space === null || space === SHARED_WIKI || canChooseSpace(state, spaces) ? space : ALL_SPACES
}

const CLOSED = { selected: null, locate: null }

export function showSpace(space: string): Change {
  return { space, ...CLOSED }
}

export function showSegment(state: KnowledgeState, segment: Segment): Change {
  return segment === state.segment ? {} : { segment, ...CLOSED }
}

const MOST_RECENTS = 12

export function openPage(state: KnowledgeState, page: WikiPageMeta, locate: string | null = null): Change {
  const key = pageKey(page)
  const recents = [key, ...state.recents.filter((other) => other !== key)].slice(0, MOST_RECENTS)
  return {
    // `page` can be a search hit, which has more fields than the record in the list.
    selected: findPage(state, page) ?? page,
    locate,
    recents,
    // The graph is shown where the page has to appear.
    segment: state.segment === 'graph' ? 'wiki' : state.segment,
  }
}

/** Opens a page, and makes the list show the segment and space in which the page is. */
export function revealPage(state: KnowledgeState, page: WikiPageMeta): Change {
  return {
    ...openPage(state, page),
    segment: inSegment(page, 'docs') ? 'docs' : 'wiki',
    // If all spaces are shown, the page is in view already. Showing a single space would also change where captures are saved.
    space: state.space === ALL_SPACES ? ALL_SPACES : selectable(state, page.wiki, spacesOf(state)),
    query: '',
  }
}

/** Shows the list of pages in a space, for example to show what others have shared with the user. */
export function revealSpace(space: string): Change {
  return { ...showSpace(space), segment: 'wiki', query: '' }
}

/** Also finds a page that another program has renamed or moved since. */
export function findPage(
  { pages }: Pick<KnowledgeState, 'pages'>,
  place: PagePlace,
): WikiPageMeta | undefined {
  return (
    pages?.find((page) => samePage(page, place)) ??
    pages?.find(({ movedFrom }) => movedFrom && samePage(movedFrom, place))
  )
}

export function removePage(state: KnowledgeState, place: PagePlace): Change {
  const pages = state.pages?.filter((page) => !samePage(page, place)) ?? null
  return samePage(state.selected, place) ? { pages, ...CLOSED } : { pages }
}

/** Changes the record of a page, which counts until the core sends the next list. */
export function changePage(state: KnowledgeState, place: PagePlace, change: Partial<WikiPageMeta>): Change {
  const changed = (page: WikiPageMeta) => (samePage(page, place) ? { ...page, ...change } : page)
  return {
    pages: state.pages?.map(changed) ?? null,
    selected: state.selected && changed(state.selected),
  }
}
