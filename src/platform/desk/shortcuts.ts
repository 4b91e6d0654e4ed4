/*
 * Keeps shortcuts in one map from their text to an action and a label. Registering and removing
 * call `changed`, and a press finds its action by the same text.
 */
import type { Desktop } from '../desktop.ts'
import { readKeys } from './shortcut-keys.ts'
import type { Shortcut } from './wire.ts'

export interface Shortcuts {
  readonly facility: Desktop['shortcuts']
  registered(): Shortcut[]
  /** Runs the action of a shortcut. Returns false if it isn't registered. */
  press(keys: string): boolean
}

export function createShortcuts(changed: () => void): Shortcuts {
  const actions = new Map<string, { action: () => void; does: () => string }>()
  return {
    facility: {
      register(keys, action, does = () => '') {
        // The first registration wins: a second with the same text is refused, as is an unreadable
        // one like "Hyper+M".
        if (actions.has(keys) || !readKeys(keys)) return false
        actions.set(keys, { action, does })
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
      labelsChanged: changed,
    },
    // Labels are computed at each call, so a new language needs only `labelsChanged`.
    registered: () => [...actions].map(([keys, { does }]) => ({ keys, does: does() })),
    press(keys) {
      actions.get(keys)?.action()
      return actions.has(keys)
    },
  }
}
