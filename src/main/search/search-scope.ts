import type { KnowledgeScope } from '../../shared/contract/meetings.ts'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { COMMON_WIKI, pageKey, samePage } from '../../shared/knowledge/page-place.ts'
import { list, record, text, trimmed } from '../../shared/untrusted.ts'

/** Whether a search with this scope includes a page: one that the scope lists, or one that passes all of its filters. */
export function inScope(page: PagePlace & { tags?: string[] }, scope: KnowledgeScope = {}): boolean {
  const { wiki, tags = [], pages = [] } = scope
  if (pages.some((listed) => samePage(listed, page))) return true
  const hasFilters = Boolean(wiki) || tags.length > 0
  if (!hasFilters) return pages.length === 0
  if (wiki && page.wiki !== wiki && page.wiki !== COMMON_WIKI) return false
  return tags.length === 0 || tags.some((tag) => page.tags?.includes(tag))
}

const MAX_TAGS = 12
const MAX_PAGES = 24

/** Reads a scope that comes from elsewhere. Leaves out empty filters, and limits the number of tags and pages. */
export function cleanScope(scope: Record<string, unknown>): KnowledgeScope {
  const wiki = trimmed(scope.wiki)
  const tags = list(scope.tags)
    .map((tag) => text(tag).trim())
    .filter((tag) => tag)
    .slice(0, MAX_TAGS)
  const pages = cleanPages(scope.pages)
  return { ...(wiki && { wiki }), ...(tags.length > 0 && { tags }), ...(pages.length > 0 && { pages }) }
}

function cleanPages(pages: unknown): PagePlace[] {
  const distinct = new Map<string, PagePlace>()
  for (const page of list(pages).map(record)) {
    const place = { wiki: trimmed(page.wiki), relPath: trimmed(page.relPath) }
    if (place.wiki && place.relPath && distinct.size < MAX_PAGES) distinct.set(pageKey(place), place)
  }
  return [...distinct.values()]
}
