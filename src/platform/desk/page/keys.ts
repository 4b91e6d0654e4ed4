import type { Report } from '../wire.ts'

const MODIFIERS = ['Control', 'Shift', 'Alt', 'Meta']

/**
 * Reports when a modifier key is pressed and released, since dictation can be started with one. To keep private what the user
 * types, all other keys and the mouse are only reported as "other", and only while a modifier key is held.
 */
export function createKeyWatch(report: (report: Report) => void): (window: Window) => void {
  const held = new Set<string>()

  function pressed({ key, repeat }: KeyboardEvent): void {
    if (!MODIFIERS.includes(key)) somethingElse()
    else if (!repeat) {
      held.add(key)
      report({ kind: 'key', key, isDown: true })
    }
  }

  function released({ key }: KeyboardEvent): void {
    if (held.delete(key)) report({ kind: 'key', key, isDown: false })
  }

  function somethingElse(): void {
    if (held.size > 0) report({ kind: 'key', key: 'other', isDown: true })
  }

  /** When the user leaves the page, it doesn't hear that a key is released. So all keys count as released. */
  function left(): void {
    somethingElse()
    held.clear()
  }

  return (window) => {
    window.addEventListener('keydown', pressed, true)
    window.addEventListener('keyup', released, true)
    window.addEventListener('pointerdown', somethingElse, true)
    window.addEventListener('wheel', somethingElse, { capture: true, passive: true })
    window.addEventListener('blur', left)
  }
}
