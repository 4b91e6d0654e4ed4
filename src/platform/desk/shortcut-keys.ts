// Reads shortcuts, which the core writes like "Control+M" or "CommandOrControl+Shift+Space".

type Modifier = 'control' | 'command' | 'alt' | 'shift'

export interface Keys extends Record<Modifier, boolean> {
  /**
   * The browser's name for the key's place on the keyboard. What the key types can't be used, since it changes with Alt and
   * Shift.
   */
  code: string
}

const NAMED: Record<string, string> = {
  space: 'Space',
  tab: 'Tab',
  enter: 'Enter',
  return: 'Enter',
  escape: 'Escape',
  esc: 'Escape',
  backspace: 'Backspace',
  delete: 'Delete',
  insert: 'Insert',
  home: 'Home',
  end: 'End',
  pageup: 'PageUp',
  pagedown: 'PageDown',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  plus: 'Equal',
  '=': 'Equal',
  '-': 'Minus',
  ',': 'Comma',
  '.': 'Period',
  '/': 'Slash',
  '\\': 'Backslash',
  ';': 'Semicolon',
  "'": 'Quote',
  '`': 'Backquote',
  '[': 'BracketLeft',
  ']': 'BracketRight',
}

const MODIFIERS: Record<string, Modifier | 'primary'> = {
  control: 'control',
  ctrl: 'control',
  command: 'command',
  cmd: 'command',
  super: 'command',
  meta: 'command',
  alt: 'alt',
  option: 'alt',
  shift: 'shift',
  commandorcontrol: 'primary',
  cmdorctrl: 'primary',
}

/** The keys of a shortcut; null if the text names no key, or an unknown one. */
export function readKeys(text: string, isMac = false): Keys | null {
  const parts = text.toLowerCase().split('+')
  const code = codeOf(parts.pop()!)
  const held = parts.map((part) => MODIFIERS[part])
  if (!code || held.includes(undefined)) return null
  const isHeld = (modifier: Modifier) =>
    held.includes(modifier) || (held.includes('primary') && modifier === (isMac ? 'command' : 'control'))
  return {
    control: isHeld('control'),
    command: isHeld('command'),
    alt: isHeld('alt'),
    shift: isHeld('shift'),
    code,
  }
}

function codeOf(key: string): string | undefined {
  if (/^[a-z]$/.test(key)) return `Key${key.toUpperCase()}`
  if (/^\d$/.test(key)) return `Digit${key}`
  if (/^f\d{1,2}$/.test(key)) return key.toUpperCase()
  return NAMED[key]
}
