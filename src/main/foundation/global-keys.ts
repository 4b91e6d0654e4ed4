// The keys that Ombrel hears in every application, unless another one holds them.

import { desktop } from '../../platform/desktop.ts'

/** With what they would do here. */
const heldByOthers = new Map<string, () => void>()

export function listenForKeys(keys: string, action: () => void): void {
  if (desktop.shortcuts.isRegistered(keys)) return
  if (desktop.shortcuts.register(keys, action)) {
    heldByOthers.delete(keys)
    return
  }
  if (!heldByOthers.has(keys)) console.warn(`[shortcuts] ${keys} is taken by another application`)
  heldByOthers.set(keys, action)
}

export function ignoreKeys(keys: string): void {
  heldByOthers.delete(keys)
  desktop.shortcuts.unregister(keys)
}

/** The other application may have ended meanwhile. */
export function keysHeldByOthers(): string[] {
  for (const [keys, action] of [...heldByOthers]) listenForKeys(keys, action)
  return [...heldByOthers.keys()]
}
