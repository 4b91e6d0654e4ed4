import { expect, test } from 'vitest'
import { linkedPages } from './linked-page.ts'

const PAGES = [
  { title: 'Plan' },
  { title: 'Plan#B' },
  { title: 'Issue #5' },
  { title: 'My trip', source: 'Trip.md' },
  { title: 'Offer', source: 'Trip.pdf' },
]

test.each([
  ['plan', 'Plan'],
  ['Plan#Next steps', 'Plan'],
  ['Plan#B', 'Plan#B'],
  ['Issue #5', 'Issue #5'],
  ['Trip', 'My trip'],
  ['trip.md#Day 1', 'My trip'],
  ['trips/2027/Trip#Day 1', 'My trip'],
  ['Planet', undefined],
])('the link [[%s]] leads to %j', (link, title) => {
  expect(linkedPages(PAGES, link).map((page) => page.title)).toEqual(title ? [title] : [])
})
