// The keys that Ombrel hears in every application, unless another one holds them.

import { desktop } from '../../../platform/desktop.ts'

/** With what listens for them again. */
const heldByOthers = new Map<string, () => void>()

/** `does` tells the user what they are for. */
export function listenForKeys(keys: string, does: string, action: () => void): void {
  if (desktop.shortcuts.isRegistered(keys)) return
  if (desktop.shortcuts.register(keys, action, does)) {
    heldByOthers.delete(keys)
    return
  }
  if (!heldByOthers.has(keys)) console.warn(`[shortcuts] ${keys} is taken by another application`)
  heldByOthers.set(keys, () => listenForKeys(keys, does, action))
}

export function ignoreKeys(keys: string): void {
  heldByOthers.delete(keys)
  desktop.shortcuts.unregister(keys)
}

/** The other application may have ended meanwhile. */
export function keysHeldByOthers(): string[] {
  for (const listenAgain of [...heldByOthers.values()]) listenAgain()
  return [...heldByOthers.keys()]
}
