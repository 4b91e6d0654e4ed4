import type { DesktopWindow } from '../../platform/desktop.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { SNAP, snapPlace } from './places.ts'
import { workAreaUnderPointer } from './work-area.ts'

let snapWindow: DesktopWindow | null = null

export function showSnapWindow(payload: unknown): void {
  const window = ensureSnapWindow()
  window.setBounds(snapPlace(workAreaUnderPointer()))
  whenLoaded(window, () => {
    window.send('snap:show', payload)
    window.show()
  })
}

export function closeSnapWindow(): void {
  snapWindow?.hide()
}

function ensureSnapWindow(): DesktopWindow {
  if (snapWindow) return snapWindow
  const window = openPanel({ route: 'snap', ...SNAP, acceptFirstMouse: true, level: 'screen-saver' })
  window.on('closed', () => {
    snapWindow = null
  })
  snapWindow = window
  return window
}
