// Words shortcuts as they are usual on the user's machine.

import { shortcutLabel } from '../../src/shared/shortcut-label.ts'
import { isMac } from './machine.ts'

/** Returns the shortcut for use in a sentence: "Ctrl+M", on a Mac "⌃M". */
export function shortcut(keys: string): string {
  return shortcutLabel(keys, isMac)
}

/** Returns the shortcut for a `KeyCap` or a button: "Ctrl M", on a Mac "⌃M". */
export function shortcutHint(keys: string): string {
  return shortcut(keys).replaceAll('+', ' ')
}
