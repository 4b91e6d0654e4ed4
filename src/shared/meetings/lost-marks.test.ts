import { expect, test } from 'vitest'
import { ownItems } from './lost-marks.ts'

test.each([
  ['Ask Lena for a raise', true],
  ['Talk to Lena about her plans', true],
  ['Talk to Lena about her plans [@01:10]', false],
  ['Talk to Sara about the plans', false],
  ['Send the offer by Friday', false],
  ['Sara gets the offer. Lena works on it. The rest is as planned.', false],
])(
  'an item without an anchor is the user’s own if only the notes say it or name its person: %s',
  (item, isOwn) => {
    const notes = 'ask Lena for a raise, she may leave\nSara: offer Friday'
    expect(ownItems(notes, [{ text: 'Sara, you get the offer by Friday.' }])(item)).toBe(isOwn)
  },
)
