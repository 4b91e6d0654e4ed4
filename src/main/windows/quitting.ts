import { endShowing, hidePopover } from './popover.ts'

let quitting = false

/** While the application is on its way out, windows that usually hide close for real. */
export function isQuitting(): boolean {
  return quitting
}

export function beginQuit(): void {
  quitting = true
  endShowing()
}

/** The user chose to wait: the application goes on. */
export function resetQuitting(): void {
  quitting = false
  hidePopover()
}
