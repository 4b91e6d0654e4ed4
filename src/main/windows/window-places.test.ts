/*
 * Checks the arithmetic of the window places against one work area, whose `y` of 25 reveals a
 * place that ignores the area's origin, and the conversion of the icon's place between displays of
 * different scale.
 */
import { describe, expect, test } from 'vitest'
import {
  consentPlace,
  dictationPlace,
  iconPlaceInPoints,
  livePlace,
  palettePlace,
  popoverHeight,
  popoverPlace,
} from './window-places.ts'

const area = { x: 0, y: 25, width: 1440, height: 600 }

describe('the popover', () => {
  const icon = (x: number) => ({ x, y: 0, width: 22, height: 24 })
  // For the icon at 1410, centring gives 1410 + 11 - 180 = 1241, which is cut to 1440 - 360 - 8 =
  // 1072.
  test.each([
    ['centred under the icon', icon(700), { x: 531, y: 28 }],
    ['inside the right edge', icon(1410), { x: 1072, y: 28 }],
    ['inside the left edge', icon(0), { x: 8, y: 28 }],
    ['in the corner without an icon', null, { x: 1072, y: 33 }],
  ])('opens %s', (_, bounds, place) => {
    expect(popoverPlace(area, bounds)).toEqual(place)
  })

  test.each([
    [100, 160],
    [1000, 600],
    [300.4, 300],
  ])('asked for a height of %d it takes %d', (asked, height) => {
    expect(popoverHeight(asked)).toBe(height)
  })
})

test('each window has its place on the display', () => {
  expect(livePlace(area)).toEqual({ x: 1002, y: 33 })
  expect(consentPlace(area)).toEqual({ x: 500, y: 97 })
  // A third of the spare height is only 12 here, so the minimum of 24 applies: 25 + 24 = 49.
  expect(consentPlace({ ...area, height: 420 }).y).toBe(49)
  expect(dictationPlace(area)).toEqual({ x: 480, y: 469 })
  expect(palettePlace(area)).toEqual({ x: 440, y: 133 })
})

test('the place of the menu-bar icon is converted from the pixels of its display', () => {
  const display = (id: number, x: number, scaleFactor: number) => {
    const bounds = { x, y: 0, width: 1440, height: 900 }
    return { id, bounds, workArea: bounds, scaleFactor }
  }
  const retina = display(1, 0, 2)
  const plain = display(2, 1440, 1)
  const screen = {
    primary: () => retina,
    nearest: ({ x }: { x: number }) => (x < 1440 ? retina : plain),
  }
  expect(iconPlaceInPoints({ x: 2000, y: 0, width: 44, height: 48 }, screen)).toEqual({
    x: 1000,
    y: 0,
    width: 22,
    height: 24,
  })
  // The first guess, 3000 / 2 = 1500, falls on the plain display, whose scale of 1 then leaves
  // 3000 unchanged.
  expect(iconPlaceInPoints({ x: 3000, y: 0, width: 22, height: 24 }, screen).x).toBe(3000)
})
