// The window that shows a snap, a picture that the user has just taken of the screen, and asks what to do with it.

import type { DesktopWindow } from '../../platform/desktop.ts'
import type { SnapPreview } from '../../shared/contract/snap.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { SNAP, snapPlace } from './window-places.ts'
import { workAreaUnderPointer } from './work-area.ts'

let snapWindow: DesktopWindow | null = null
let preview: SnapPreview | null = null
let whenLost: () => void = () => {}

/** `onLost` is called when the window closes while it shows a snap, unless `closeSnapWindow` has hidden it. */
export function showSnapWindow(shown: SnapPreview, onLost: () => void): void {
  preview = shown
  whenLost = onLost
  const window = ensureSnapWindow()
  window.setBounds(snapPlace(workAreaUnderPointer()))
  whenLoaded(window, () => {
    window.send('snap:show', shown)
    window.show()
  })
}

/** Returns the snap that is shown. For a page that has loaded only after the snap was pushed to it. */
export function getSnapPreview(): SnapPreview | null {
  return preview
}

export function closeSnapWindow(): void {
  preview = null
  snapWindow?.hide()
}

function ensureSnapWindow(): DesktopWindow {
  if (snapWindow) return snapWindow
  const window = openPanel({ route: 'snap', ...SNAP, level: 'screen-saver' })
  window.on('closed', () => {
    snapWindow = null
    if (preview) whenLost()
    preview = null
  })
  snapWindow = window
  return window
}
