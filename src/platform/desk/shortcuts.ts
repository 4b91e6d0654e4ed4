import type { Desktop } from '../desktop.ts'
import { readKeys } from './shortcut-keys.ts'

export interface Shortcuts {
  readonly facility: Desktop['shortcuts']
  registered(): string[]
  /** False when nobody has registered the keys. */
  press(keys: string): boolean
}

export function createShortcuts(changed: () => void): Shortcuts {
  const actions = new Map<string, () => void>()
  return {
    facility: {
      register(keys, action) {
        if (actions.has(keys) || !readKeys(keys)) return false
        actions.set(keys, action)
        changed()
        return true
      },
      isRegistered: (keys) => actions.has(keys),
      unregister(keys) {
        actions.delete(keys)
        changed()
      },
      unregisterAll() {
        actions.clear()
        changed()
      },
    },
    registered: () => [...actions.keys()],
    press(keys) {
      actions.get(keys)?.()
      return actions.has(keys)
    },
  }
}
