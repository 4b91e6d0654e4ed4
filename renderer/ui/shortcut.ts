// Shortcuts in the words of the machine that the user sits at.

import { shortcutLabel } from '../../src/shared/shortcut-label.ts'

const isMac = navigator.platform.startsWith('Mac')

/** In a sentence: "Ctrl+M", on a Mac "⌃M". */
export function shortcut(keys: string): string {
  return shortcutLabel(keys, isMac)
}

/** On a key cap or a button: "Ctrl M", on a Mac "⌃M". */
export function shortcutHint(keys: string): string {
  return shortcut(keys).replaceAll('+', ' ')
}
