import type { DesktopWindow } from '../../platform/desktop.ts'
import type { SnapPreview } from '../../shared/contract/knowledge.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { SNAP, snapPlace } from './window-places.ts'
import { workAreaUnderPointer } from './work-area.ts'

let snapWindow: DesktopWindow | null = null
let preview: SnapPreview | null = null
let whenLost: () => void = () => {}

/** `onLost` runs when the window goes while it shows a snap, other than by `closeSnapWindow`. */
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

/** For a page that loads after the snap was pushed to it. */
export function getSnapPreview(): SnapPreview | null {
  return preview
}

export function closeSnapWindow(): void {
  preview = null
  snapWindow?.hide()
}

function ensureSnapWindow(): DesktopWindow {
  if (snapWindow) return snapWindow
  const window = openPanel({ route: 'snap', ...SNAP, acceptFirstMouse: true, level: 'screen-saver' })
  window.on('closed', () => {
    snapWindow = null
    if (preview) whenLost()
    preview = null
  })
  snapWindow = window
  return window
}
