import { getMainWindow, sendToMainWindowQuiet } from './main-window.ts'

const nudgedKeys = new Set<string>()

/**
 * Reminds the user of a missing permission with a notice in the main window. Each `key` is shown only once in a run of
 * the application.
 */
export function nudgePermission(key: string, text: string): void {
  const window = getMainWindow()
  if (nudgedKeys.has(key) || !window || window.isDestroyed()) return
  nudgedKeys.add(key)
  sendToMainWindowQuiet('permissions:nudge', text)
}
