/*
 * Checks what the quick switcher offers: recent pages while nothing is typed, matches by title
 * otherwise, and the scores that order them.
 */
import { expect, test } from 'vitest'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { findByTitle, fuzzyScore, recentPages } from './jump-targets.ts'

const page = (title: string, mtime = 0): WikiPageMeta => ({
  wiki: 'work',
  section: 'wiki',
  relPath: `wiki/${title}.md`,
  title,
  mtime,
})
const titles = (pages: WikiPageMeta[]) => pages.map(({ title }) => title)

test('offers the ten pages that were opened last and still exist', () => {
  const pages = Array.from({ length: 12 }, (_, number) => page(`${number}`))
  // The key without a page comes first, to show that it is skipped and doesn't take up one of the
  // ten places.
  const keys = ['work/wiki/gone.md', ...pages.map(({ title }) => `work/wiki/${title}.md`)]
  expect(titles(recentPages(pages, keys))).toEqual(titles(pages.slice(0, 10)))
})

// "Gnicirp" has all the letters but in the wrong order, so it must be missing from the result.
test('lists whole words before scattered letters, short titles before long ones, and then the latest first', () => {
  const pages = [
    page('Prices in grocery'),
    page('Pricing 2025', 1),
    page('Pricing 2026', 2),
    page('Pricing'),
    page('价格 Pricing'),
    page('Gnicirp'),
  ]
  expect(titles(findByTitle(pages, 'pricing'))).toEqual([
    'Pricing',
    'Pricing 2026',
    'Pricing 2025',
    '价格 Pricing',
    'Prices in grocery',
  ])
  expect(findByTitle(Array<WikiPageMeta>(50).fill(page('Plan')), 'plan')).toHaveLength(12)
})

test('scores whole matches highest, and scattered letters by how many begin a word', () => {
  // The match starts at 10 in a title of 14 characters: 1000 - 20 - 0.28.
  expect(fuzzyScore('the plan: kite', 'kite')).toBeCloseTo(979.72)
  expect(fuzzyScore('plan', 'plax')).toBe(0)
  expect(fuzzyScore('plan', 'lp')).toBe(0)
  // Both letters begin words in "design review", which gives 100 + 6 + 6 - 0.26 = 111.74. In
  // "older" neither does: 100 - 1 - 1 - 0.1 = 97.9.
  expect(fuzzyScore('design review', 'dr')).toBeGreaterThan(fuzzyScore('older', 'dr'))
})
