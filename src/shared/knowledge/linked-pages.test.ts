/*
 * Checks which page linkedPages picks for a link when titles, file paths and sources compete. It
 * tries the whole link first and shorter forms later, so "Plan#B" finds its own page before the
 * cut "Plan" could.
 */
import { expect, test } from 'vitest'
import { linkedPages } from './linked-pages.ts'

const PAGES = [
  { wiki: 'work', title: 'Plan', relPath: 'wiki/plan.md' },
  { wiki: 'work', title: 'Plan#B', relPath: 'wiki/plan-b.md' },
  { wiki: 'work', title: 'Issue #5', relPath: 'wiki/issue-5.md' },
  { wiki: 'work', title: 'My trip', relPath: 'raw/doc/my-trip.md', source: 'Trip.md' },
  { wiki: 'work', title: 'Offer', relPath: 'raw/doc/offer.md', source: 'Trip.pdf' },
  { wiki: 'work', title: 'Sleep spindles', relPath: 'wiki/Papers/Mu\u0308ller 2021.md' },
  { wiki: 'work', title: 'README', relPath: 'wiki/Papers/README.md' },
  { wiki: 'work', title: 'Read this first', relPath: 'wiki/Projects/README.md' },
]

// "trips/2027/Trip#Day 1" loses its heading, then its folders, and "trip" matches the source
// Trip.md; Trip.pdf is no note, so Offer stays out. "ller 2021" fails because a name must start
// right after a slash.
test.each([
  ['plan', 'Plan'],
  ['Plan#Next steps', 'Plan'],
  ['Plan#B', 'Plan#B'],
  ['Issue #5', 'Issue #5'],
  ['Trip', 'My trip'],
  ['trip.md#Day 1', 'My trip'],
  ['trips/2027/Trip#Day 1', 'My trip'],
  ['M\u00fcller 2021', 'Sleep spindles'],
  ['Papers/M\u00fcller 2021.md#Results', 'Sleep spindles'],
  ['Projects/README', 'Read this first'],
  ['ller 2021', undefined],
  ['Planet', undefined],
])('the link [[%s]] leads to %j', (link, title) => {
  expect(linkedPages(PAGES, link).map((page) => page.title)).toEqual(title ? [title] : [])
})

test('a link to one of several pages with its title means the one in its own wiki', () => {
  const twins = ['work', 'home'].map((wiki) => ({ wiki, title: 'Plan', relPath: 'wiki/plan.md' }))
  expect(linkedPages(twins, 'Plan', 'home')).toEqual([twins[1]])
  // No twin lies in "travel", so both are returned.
  expect(linkedPages(twins, 'Plan', 'travel')).toEqual(twins)
})
