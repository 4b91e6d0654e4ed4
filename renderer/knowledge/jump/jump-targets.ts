// Finds the pages that the quick switcher offers.

import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { pageKey } from '../../../src/shared/knowledge/page-place.ts'
import { fuzzyScore } from './fuzzy-score.ts'

const MOST_RECENT = 10
const MOST_FOUND = 12

/** Returns the pages with these keys, as far as they still exist. */
export function recentPages(pages: WikiPageMeta[], keys: string[]): WikiPageMeta[] {
  const byKey = new Map(pages.map((page) => [pageKey(page), page]))
  return keys.flatMap((key) => byKey.get(key) ?? []).slice(0, MOST_RECENT)
}

/** Returns the pages whose titles match `sought`, which is in small letters: the best first, and the latest of equal ones first. */
export function findByTitle(pages: WikiPageMeta[], sought: string): WikiPageMeta[] {
  return pages
    .map((page) => ({ page, score: fuzzyScore(page.title.toLowerCase(), sought) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || b.page.mtime - a.page.mtime)
    .slice(0, MOST_FOUND)
    .map(({ page }) => page)
}
