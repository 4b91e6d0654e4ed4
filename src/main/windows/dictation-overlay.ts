// The small window over all applications that shows a running dictation.

import type { DesktopWindow } from '../../platform/desktop.ts'
import type { DictationOverlayState } from '../../shared/contract/dictation.ts'
import { openPanel } from './page-window.ts'
import { DICTATION, dictationPlace } from './window-places.ts'
import { workAreaUnderPointer } from './work-area.ts'

let overlay: DesktopWindow | null = null

export function showDictationOverlay(): void {
  const window = ensureOverlay()
  window.setBounds({ ...DICTATION, ...dictationPlace(workAreaUnderPointer()) })
  if (!window.isVisible()) window.showInactive()
}

export function hideDictationOverlay(): void {
  setDictationInteractive(false)
  overlay?.hide()
}

/** Sends the state of the dictation to the overlay. A page that is still loading asks for the state itself. */
export function sendDictationState(state: DictationOverlayState): void {
  overlay?.send('dictation:stateChanged', state)
}

/**
 * Decides whether the overlay takes clicks. Its page turns this on only while the pointer is over its controls, so that
 * all other clicks reach the window below.
 */
export function setDictationInteractive(interactive: boolean): void {
  overlay?.setClickThrough(!interactive)
}

function ensureOverlay(): DesktopWindow {
  if (overlay) return overlay
  const options = {
    route: 'dictation',
    ...DICTATION,
    shadow: false,
    movable: false,
    focusable: false,
    level: 'screen-saver',
  } as const
  const window = openPanel(options, () => {
    overlay = null
    showDictationOverlay()
  })
  window.setClickThrough(true)
  window.on('closed', () => {
    if (overlay === window) overlay = null
  })
  overlay = window
  return window
}
