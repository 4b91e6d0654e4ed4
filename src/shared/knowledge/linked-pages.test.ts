import { expect, test } from 'vitest'
import { linkedPages } from './linked-pages.ts'

const PAGES = [
  { title: 'Plan', relPath: 'wiki/plan.md' },
  { title: 'Plan#B', relPath: 'wiki/plan-b.md' },
  { title: 'Issue #5', relPath: 'wiki/issue-5.md' },
  { title: 'My trip', relPath: 'raw/doc/my-trip.md', source: 'Trip.md' },
  { title: 'Offer', relPath: 'raw/doc/offer.md', source: 'Trip.pdf' },
  { title: 'Sleep spindles', relPath: 'wiki/Papers/Mu\u0308ller 2021.md' },
  { title: 'README', relPath: 'wiki/Papers/README.md' },
  { title: 'Read this first', relPath: 'wiki/Projects/README.md' },
]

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
