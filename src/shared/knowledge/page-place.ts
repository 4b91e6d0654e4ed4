// Where knowledge pages lie: in which wiki, and where in its folder.

import type { PagePlace, WikiPageMeta } from '../contract/wiki.ts'
import { INTERFACE_LANGUAGES, type InterfaceLanguage, textIn } from '../interface-language.ts'

/** The wiki with the pages that belong to all others too: every search includes it. */
export const COMMON_WIKI = 'default'
/** The wiki with the pages that other people share with the user. */
export const SHARED_WIKI = 'shared'

/** Whether a page may hold the words of somebody who wants to mislead a model. What the user has imported is theirs. */
export const isFromOthers = (page: Pick<WikiPageMeta, 'wiki' | 'quotesMail' | 'quotesOthers'>): boolean =>
  page.wiki === SHARED_WIKI || page.quotesMail === true || page.quotesOthers === true

/** What people read as the name of a wiki. */
export function spaceName(wiki: string, language: InterfaceLanguage): string {
  if (wiki === COMMON_WIKI) return textIn(language, { en: 'General', zh: '通用' })
  // Meetings lie here unless the user has chosen another wiki, so this name isn't the user's own either.
  if (wiki === 'work') return textIn(language, { en: wiki, zh: '工作' })
  return wiki === SHARED_WIKI ? textIn(language, { en: 'Shared with me', zh: '分享给我的' }) : wiki
}

/** The wiki that people read as this name, in any language. Otherwise, a new one with it would look the same. */
export function wikiCalled(name: string): string {
  const called = name.trim().toLowerCase()
  const isCalled = (wiki: string) =>
    INTERFACE_LANGUAGES.some((language) => spaceName(wiki, language).toLowerCase() === called)
  return [COMMON_WIKI, 'work', SHARED_WIKI].find(isCalled) ?? called
}

/** Where documents and captures are in the folder of a wiki. */
export const DOC_SECTION = 'raw/doc'

/**
 * Whether a wiki can have this name, which comes from pages, meetings, models or files. The name must be that of a plain folder:
 * one with a slash could lead to another place, and pages in a hidden folder would never be shown.
 */
export function isWikiName(name: string): boolean {
  return /^[^./\\\0][^/\\\0]*$/.test(name)
}

/** Whether a page is about a meeting. Pages of people and projects never are: a project can be called "Meeting room". */
export function isMeetingPage({ wiki, relPath }: PagePlace): boolean {
  const path = relPath.toLowerCase()
  if (wiki === SHARED_WIKI || path.startsWith('raw/shared/') || path.startsWith(`${DOC_SECTION}/`))
    return false
  if (/^raw\/[^/]*meeting/.test(path)) return true
  return path.includes('meeting') && !/(?:people|projects|entities)\//.test(path)
}

/** A key that identifies a page in maps and lists. */
export function pageKey({ wiki, relPath }: PagePlace): string {
  return `${wiki}/${relPath}`
}

export function samePage(one: PagePlace | null, other: PagePlace | null): boolean {
  return one?.wiki === other?.wiki && one?.relPath === other?.relPath
}
