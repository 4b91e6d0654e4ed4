// The window of the consent card, which reminds the user to tell the others that they are recorded.

import type { DesktopWindow } from '../../platform/desktop.ts'
import type { ConsentPayload } from '../../shared/contract/consent.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { CONSENT, consentPlace } from './window-places.ts'
import { workAreaUnderPointer } from './work-area.ts'

let consentWindow: DesktopWindow | null = null
let payload: ConsentPayload | null = null

export interface ConsentShowing {
  focus: boolean
  /** Called when the user closes the card, but not when the core does. */
  onClosed: () => void
}

export function showConsentWindow(shown: ConsentPayload, showing: ConsentShowing): void {
  const { focus, onClosed } = showing
  payload = shown
  if (consentWindow) {
    consentWindow.send('consent:payload', payload)
    present(consentWindow, focus)
    return
  }
  const options = {
    route: 'consent',
    ...CONSENT,
    ...consentPlace(workAreaUnderPointer()),
    minimizable: false,
    maximizable: false,
    level: 'screen-saver',
  } as const
  const window = openPanel(options, () => {
    // The page has crashed and the user hasn't answered yet, so the card opens again.
    window.forgetCloseListeners()
    consentWindow = null
    if (payload) showConsentWindow(payload, showing)
  })
  window.on('closed', () => {
    consentWindow = null
    payload = null
    onClosed()
  })
  whenLoaded(window, () => present(window, focus))
  consentWindow = window
}

export function getConsentNoticePayload(): ConsentPayload | null {
  return payload
}

export function closeConsentWindow(): void {
  const window = consentWindow
  payload = null
  consentWindow = null
  window?.forgetCloseListeners()
  window?.close()
}

function present(window: DesktopWindow, focus: boolean): void {
  if (!focus) {
    window.showInactive()
    return
  }
  window.show()
  window.focus()
}
