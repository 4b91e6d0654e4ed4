// While a dictation is recording, Escape cancels it, whatever application the user is in.

import { desktop } from '../../platform/desktop.ts'

let isRegistered = false

/** Calls `onPress` when Escape is pressed in any application. Does nothing if the system refuses that. */
export function takeEscape(onPress: () => void): void {
  isRegistered ||= desktop.shortcuts.register('Escape', onPress)
}

export function releaseEscape(): void {
  if (isRegistered) desktop.shortcuts.unregister('Escape')
  isRegistered = false
}
