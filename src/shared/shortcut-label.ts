// Shortcuts are written like "Control+M" or "CommandOrControl+Shift+Space". Each machine has its own words for the keys.

const MAC: Record<string, string> = {
  Control: '⌃',
  Alt: '⌥',
  Shift: '⇧',
  Command: '⌘',
  CommandOrControl: '⌘',
}
const OTHERS: Record<string, string> = { Control: 'Ctrl', Command: 'Super', CommandOrControl: 'Ctrl' }

/** "⌃M" on a Mac, "Ctrl+M" elsewhere. */
export function shortcutLabel(shortcut: string, isMac: boolean): string {
  const words = isMac ? MAC : OTHERS
  return shortcut
    .split('+')
    .map((key) => words[key] ?? key)
    .join(isMac ? '' : '+')
}
