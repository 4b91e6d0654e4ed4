/*
 * Checks which parts of a text count as key figures, and that splitting keeps the whole text. The
 * first table expects exact figures, the second none, and the last test looks at the raw pieces.
 */
import { expect, test } from 'vitest'
import { splitKeyFigures } from './key-figures.ts'

const figures = (text: string) =>
  splitKeyFigures(text)
    .filter((piece) => piece.figure)
    .map((piece) => piece.text)

// An amount takes one number and at most one unit, so "5月8日" gives two figures. "minutes" is not
// among the units, so only the "3" is found.
test.each([
  ['48% of teams', ['48%']],
  ['from $25 to $99.90, or € 1,200', ['$25', '$99.90', '€ 1,200']],
  ['12 chairs and twelve tables', ['12']],
  ['on 7 June, June 7th and Sept 9', ['7 June', 'June 7th', 'Sept 9']],
  ['预算 8 万，为期 2 个月，共 30 人', ['8 万', '2 个月', '30 人']],
  ['5月8日开会', ['5月', '8日']],
  ['3x faster at 2.4M rows, 4.5% errors', ['3x', '2.4M', '4.5%']],
  ['It took 3 minutes.', ['3']],
])('finds the figures of "%s"', (text, expected) => {
  expect(figures(text)).toEqual(expected)
})

// In "48%-50%", the hyphen rules out both sides: the first amount may not be followed by it, nor
// the second preceded.
test.each([
  'Q3 B2C GPT-5 v4K',
  '09:45',
  '2027-01-15',
  '/v3/users',
  '2:1',
  '1.5GB',
  '48%-50%',
  'five of them',
  '3D',
])('finds no figures in "%s"', (text) => {
  expect(figures(text)).toEqual([])
})

test('splits a text into figures and the rest without losing anything', () => {
  expect(splitKeyFigures('20% more')).toEqual([
    { text: '20%', figure: true },
    { text: ' more', figure: false },
  ])
  expect(splitKeyFigures('nothing here')).toEqual([{ text: 'nothing here', figure: false }])
  // Pieces of no length are dropped, so an empty text gives an empty list.
  expect(splitKeyFigures('')).toEqual([])
})
