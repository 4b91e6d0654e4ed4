// The keyboard shortcuts of Ombrel that work in every application, unless another application has taken them.

import { desktop } from '../../../platform/desktop.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { resolveUiLanguage } from '../settings.ts'

/** The shortcuts that another application has taken, each with a function that tries to register it again. */
const heldByOthers = new Map<string, () => void>()

/** `does` tells the user what the shortcut is for. */
export function listenForKeys(keys: string, does: Texts, action: () => void): void {
  if (desktop.shortcuts.isRegistered(keys)) return
  if (desktop.shortcuts.register(keys, action, () => textIn(resolveUiLanguage(), does))) {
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

/**
 * Tries to register the taken shortcuts first, since the other application may have quit, and returns those that are
 * still taken.
 */
export function keysHeldByOthers(): string[] {
  for (const listenAgain of [...heldByOthers.values()]) listenAgain()
  return [...heldByOthers.keys()]
}
