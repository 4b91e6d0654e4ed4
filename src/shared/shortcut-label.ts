// How people read a shortcut that the code writes as "Control+M" or "CommandOrControl+Shift+Space". The names of the keys depend
// on the system.

const KEYS_ON_MAC: Record<string, string> = {
  Control: '⌃',
  Alt: '⌥',
  Shift: '⇧',
  Command: '⌘',
  CommandOrControl: '⌘',
}
const KEYS_ELSEWHERE: Record<string, string> = { Control: 'Ctrl', Command: 'Super', CommandOrControl: 'Ctrl' }

/** "⌃M" on a Mac, "Ctrl+M" elsewhere. */
export function shortcutLabel(shortcut: string, isMac: boolean): string {
  const names = isMac ? KEYS_ON_MAC : KEYS_ELSEWHERE
  return shortcut
    .split('+')
    .map((key) => names[key] ?? key)
    .join(isMac ? '' : '+')
}
