/*
 * Checks how the faces are divided among the tabs, and where a face without a tab is shown.
 */
import { expect, test } from 'vitest'
import { ASSISTANT_DEFAULTS } from '../../../src/shared/defaults.ts'
import { facesOf, TABS, tabOf } from './avatar-choices.ts'

const ROBOT = 'dicebear:bottts:gallery-4'

test('every face belongs to one tab, also when an earlier version has stored it', () => {
  expect(TABS.map((tab) => facesOf(tab, ROBOT).length)).toEqual([110, 125, 48, 30, 48, 48])
  expect(tabOf(ROBOT)).toBe('robot')
  expect(tabOf('asset:animal:bear')).toBe('animal')
  // Stored by earlier versions.
  expect(tabOf('dicebear:openPeeps:fh-21-4-109')).toBe('female')
  // The seed holds head, skin tone and index: with 5 tones, index 120 gives head 24 and tone 0.
  expect(tabOf('dicebear:openPeeps:mh-24-0-120')).toBe('male')
})

test('the default face belongs to no tab, and is shown first among the women', () => {
  const { avatar } = ASSISTANT_DEFAULTS
  expect(tabOf(avatar)).toBeUndefined()
  expect(facesOf('female', avatar)).toHaveLength(111)
  expect(facesOf('female', avatar)[0]).toBe(avatar)
  expect(facesOf('male', avatar)).toHaveLength(125)
  // 'image' doesn't start with "dicebear:", so it isn't added and the count stays at 110 instead
  // of 111.
  expect(facesOf('female', 'image')).toHaveLength(110)
})
