import { getMainWindow, sendToMainWindowQuiet } from './main-window.ts'

const nudgedKeys = new Set<string>()

/** Reminds of a missing permission with a gentle notice in the main window, once a run for each key. */
export function nudgePermission(key: string, text: string): void {
  const window = getMainWindow()
  if (nudgedKeys.has(key) || !window || window.isDestroyed()) return
  nudgedKeys.add(key)
  sendToMainWindowQuiet('permissions:nudge', text)
}
