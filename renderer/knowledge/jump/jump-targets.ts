// Finds the pages that the quick switcher offers.

import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { pageKey } from '../../../src/shared/knowledge/page-place.ts'
import { asSearched } from '../../../src/shared/words/searchable.ts'

const MOST_RECENT = 10
const MOST_FOUND = 12

/** Returns the pages with these keys, as far as they still exist. */
export function recentPages(pages: WikiPageMeta[], keys: string[]): WikiPageMeta[] {
  const byKey = new Map(pages.map((page) => [pageKey(page), page]))
  return keys.flatMap((key) => byKey.get(key) ?? []).slice(0, MOST_RECENT)
}

/** Returns the pages whose titles match what was typed: the best first, and the latest of equal ones first. */
export function findByTitle(pages: WikiPageMeta[], typed: string): WikiPageMeta[] {
  const sought = asSearched(typed)
  return pages
    .map((page) => ({ page, score: fuzzyScore(asSearched(page.title), sought) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || b.page.mtime - a.page.mtime)
    .slice(0, MOST_FOUND)
    .map(({ page }) => page)
}

/**
 * Returns how well a title matches what was typed, both as `asSearched` returns them; 0 if it doesn't. Titles that contain the
 * typed text as it is score highest. Others must contain its characters in the same order, and score more if these follow each
 * other or begin words.
 */
export function fuzzyScore(title: string, typed: string): number {
  const at = title.indexOf(typed)
  if (at >= 0) return 1000 - 2 * at - title.length / 50

  let score = 100
  let last = -1
  for (const character of typed) {
    const next = title.indexOf(character, last + 1)
    if (next < 0) return 0
    if (last >= 0 && next === last + 1) score += 8
    else if (next === 0 || /[\s\-_/(]/.test(title[next - 1]!)) score += 6
    else score -= 1
    // Characters such as emoji have a length of 2.
    last = next + character.length - 1
  }
  return score - title.length / 50
}
