import { expect, test } from 'vitest'
import { shortcutLabel } from './shortcut-label.ts'

test.each([
  ['Control+M', '⌃M', 'Ctrl+M'],
  ['CommandOrControl+J', '⌘J', 'Ctrl+J'],
  ['CommandOrControl+Shift+Space', '⌘⇧Space', 'Ctrl+Shift+Space'],
])('%s is %s on a Mac and %s elsewhere', (shortcut, onMac, elsewhere) => {
  expect(shortcutLabel(shortcut, true)).toBe(onMac)
  expect(shortcutLabel(shortcut, false)).toBe(elsewhere)
})
