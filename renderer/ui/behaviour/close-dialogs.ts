// Whatever leads the user to another place, be it a link, a toast or another window, closes the dialogs that would cover that place.

import { useEffect } from 'react'

const openDialogs = new Set<() => void>()

export function closeDialogs(): void {
  const closings = [...openDialogs]
  // Closing one may itself lead to another place.
  openDialogs.clear()
  for (const close of closings) close()
}

/** Lets `closeDialogs` close a dialog while `mayClose` is true. */
export function useClosing(mayClose: boolean, onClose: () => void): void {
  useEffect(() => {
    if (!mayClose) return
    openDialogs.add(onClose)
    return () => void openDialogs.delete(onClose)
  }, [mayClose, onClose])
}
