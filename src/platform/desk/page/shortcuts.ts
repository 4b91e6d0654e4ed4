import { readKeys } from '../shortcut-keys.ts'

const isMac = navigator.platform.startsWith('Mac')
const SYMBOLS = isMac
  ? { control: '⌃', alt: '⌥', shift: '⇧', command: '⌘' }
  : { control: 'Ctrl+', alt: 'Alt+', shift: 'Shift+', command: 'Super+' }

/** The registered shortcut that this key press means. */
export function findShortcut(event: KeyboardEvent, shortcuts: string[]): string | undefined {
  if (event.repeat) return undefined
  return shortcuts.find((shortcut) => {
    const keys = readKeys(shortcut, isMac)
    return (
      keys?.code === event.code &&
      keys.control === event.ctrlKey &&
      keys.command === event.metaKey &&
      keys.alt === event.altKey &&
      keys.shift === event.shiftKey
    )
  })
}

/** A shortcut as this machine writes it. */
export function keyLabel(shortcut: string): string {
  const keys = readKeys(shortcut, isMac)!
  const modifiers = (['control', 'alt', 'shift', 'command'] as const).filter((modifier) => keys[modifier])
  return modifiers.map((modifier) => SYMBOLS[modifier]).join('') + shortcut.split('+').at(-1)
}
