import { expect, test } from 'vitest'
import { portraitOptions } from './portraits.ts'

test.each([
  ['fh-3-2-17', 'longAfro', 'd08b5b', 0],
  // Positions beyond the end begin again.
  ['mh-26-7-3', 'short2', 'd08b5b', 100],
  ['mh-24-0-120', 'grayShort', 'ffdbb4', 0],
])('the seed %s names one head and one skin tone', (seed, head, skin, facialHairProbability) => {
  expect(portraitOptions(seed)).toEqual({ head: [head], skinColor: [skin], facialHairProbability })
})

test('an older seed only says woman or man', () => {
  expect(portraitOptions('m-4')).toMatchObject({ head: { length: 23 }, facialHairProbability: 35 })
  expect(portraitOptions('f-4')).toMatchObject({ head: { length: 20 }, facialHairProbability: 0 })
})

test.each(['fh-1-2', 'a3-openPeeps-2', ''])('the seed "%s" leaves everything to the generator', (seed) => {
  expect(portraitOptions(seed)).toEqual({})
})
