// Where knowledge pages lie: in which wiki, and where in its folder.

import type { PagePlace } from '../contract/knowledge.ts'

/** Belongs to every wiki: each search looks here too. */
export const COMMON_WIKI = 'default'
/** Holds the pages that other people shared with the user. */
export const SHARED_WIKI = 'shared'
/** What people call a space of their knowledge. Others have the names that the user gave them. */
export function spaceName(wiki: string): string {
  if (wiki === COMMON_WIKI) return 'General'
  return wiki === SHARED_WIKI ? 'Shared with me' : wiki
}

/** Where documents and captures lie in a wiki. */
export const DOC_SECTION = 'raw/doc'

/**
 * Whether this is a plain folder name: pages, meetings, models and files name wikis, and anything else could lead out of
 * their folder. A page in a hidden folder would never show up again.
 */
export function isWikiName(name: string): boolean {
  return /^[^./\\\0][^/\\\0]*$/.test(name)
}

/** Whether a page tells of a meeting. Its people and projects come first: a project can be called "Meeting room". */
export function isMeetingPage({ wiki, relPath }: PagePlace): boolean {
  const path = relPath.toLowerCase()
  if (wiki === SHARED_WIKI || path.startsWith('raw/shared/') || path.startsWith(`${DOC_SECTION}/`))
    return false
  if (/^raw\/[^/]*meeting/.test(path)) return true
  return path.includes('meeting') && !/(?:people|projects|entities)\//.test(path)
}

/** A page's name in maps, in lists and in what is remembered. */
export function pageKey({ wiki, relPath }: PagePlace): string {
  return `${wiki}/${relPath}`
}

export function samePage(one: PagePlace | null, other: PagePlace | null): boolean {
  return one?.wiki === other?.wiki && one?.relPath === other?.relPath
}
