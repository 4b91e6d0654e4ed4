/*
 * Checks how a seed narrows the portrait: fully, down to a woman or a man, or not at all.
 */
import { expect, test } from 'vitest'
import { portraitOptions } from './portraits.ts'

// For mh-26-7-3, 26 % 25 heads is 1 (short2) and 7 % 5 tones is 2 (d08b5b). An odd last number
// gives only men a beard, hence 0 for fh-3-2-17.
test.each([
  ['fh-3-2-17', 'longAfro', 'd08b5b', 0],
  // Numbers beyond the end of a table start again at its beginning.
  ['mh-26-7-3', 'short2', 'd08b5b', 100],
  ['mh-24-0-120', 'grayShort', 'ffdbb4', 0],
])('a seed such as %s stands for one head and one skin tone', (seed, head, skin, facialHairProbability) => {
  expect(portraitOptions(seed)).toEqual({ head: [head], skinColor: [skin], facialHairProbability })
})

test('a seed of an earlier version only stands for a woman or a man', () => {
  expect(portraitOptions('m-4')).toMatchObject({ head: { length: 23 }, facialHairProbability: 35 })
  expect(portraitOptions('f-4')).toMatchObject({ head: { length: 20 }, facialHairProbability: 0 })
})

test.each(['fh-1-2', 'a3-openPeeps-2', ''])(
  'for any other seed, such as "%s", the library chooses everything',
  (seed) => {
    expect(portraitOptions(seed)).toEqual({})
  },
)
