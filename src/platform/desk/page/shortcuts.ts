import { shortcutLabel } from '../../../shared/shortcut-label.ts'
import { readKeys } from '../shortcut-keys.ts'
import type { Shortcut } from '../wire.ts'

const isMac = navigator.platform.startsWith('Mac')

/** The registered shortcut that the user has pressed, if any. */
export function findShortcut(event: KeyboardEvent, shortcuts: Shortcut[]): string | undefined {
  if (event.repeat) return undefined
  return shortcuts.find((shortcut) => {
    const keys = readKeys(shortcut.keys, isMac)
    return (
      keys?.code === event.code &&
      keys.control === event.ctrlKey &&
      keys.command === event.metaKey &&
      keys.alt === event.altKey &&
      keys.shift === event.shiftKey
    )
  })?.keys
}

/** How a shortcut is written on the user's machine. */
export function keyLabel(shortcut: string): string {
  return shortcutLabel(shortcut, isMac)
}
