import { hidePopover, stopWatchingClicks } from './popover.ts'

let quitting = false

/** Returns whether the application is quitting. Windows that are usually only hidden then really close. */
export function isQuitting(): boolean {
  return quitting
}

export function beginQuit(): void {
  quitting = true
  stopWatchingClicks()
}

/** To be called when the user has decided not to quit after all. */
export function resetQuitting(): void {
  quitting = false
  hidePopover()
}
