// The window of the command palette, in which the user searches or asks anything.

import type { DesktopWindow } from '../../platform/desktop.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { PALETTE, palettePlace } from './window-places.ts'
import { workAreaUnderPointer } from './work-area.ts'

let palette: DesktopWindow | null = null

export function togglePaletteWindow(): void {
  const window = ensurePalette()
  if (window.isVisible()) {
    window.hide()
    return
  }
  window.setBounds(palettePlace(workAreaUnderPointer()))
  whenLoaded(window, () => {
    window.send('palette:show')
    window.show()
    window.focus()
  })
}

export function hidePaletteWindow(): void {
  palette?.hide()
}

function ensurePalette(): DesktopWindow {
  if (palette) return palette
  const window = openPanel({ route: 'palette', ...PALETTE, level: 'pop-up-menu' })
  window.on('blur', () => window.hide())
  window.on('closed', () => {
    palette = null
  })
  palette = window
  return window
}
