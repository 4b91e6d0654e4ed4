/*
 * Checks a table of shortcut texts, on a Mac and elsewhere, against the modifiers and key code
 * read from them.
 */
import { expect, test } from 'vitest'
import { readKeys } from './shortcut-keys.ts'

test.each([
  ['Control+M', false, 'control KeyM'],
  ['CommandOrControl+Shift+Space', false, 'control shift Space'],
  ['CommandOrControl+Shift+Space', true, 'shift command Space'],
  ['Alt+Shift+5', false, 'alt shift Digit5'],
  ['F13', false, 'F13'],
  ['Control+Shift', false, null],
  ['Hyper+M', false, null],
  ['Control+Nonsense', false, null],
  ['', false, null],
])('the shortcut "%s" (on a Mac: %s) means the keys %s', (text, isMac, meaning) => {
  const keys = readKeys(text, isMac)
  // A refused text stays null here; otherwise this list, not the text, sets the order of the
  // modifiers.
  const held = keys && (['control', 'alt', 'shift', 'command'] as const).filter((modifier) => keys[modifier])
  expect(held && [...held, keys.code].join(' ')).toBe(meaning)
})
