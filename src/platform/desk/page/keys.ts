import type { Report } from '../server/wire.ts'

const MODIFIERS = ['Control', 'Shift', 'Alt', 'Meta']

/**
 * Tells of the keys that mean something by themselves when they are tapped. What is typed is nobody's business: of every
 * other key, and of the mouse, it only says that there was one while such a key was held.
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

  /** Nobody tells a page that was left when the key is let go. */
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
