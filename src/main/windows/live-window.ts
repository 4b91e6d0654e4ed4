// The live window, which shows the running meeting. Its page contains notes and scroll positions, so closing the window
// only hides it.

import { type DesktopWindow, desktop, type Rectangle } from '../../platform/desktop.ts'
import type { EventName, PushedEvents } from '../../shared/contract/events.ts'
import { openPageWindow, SURFACE_BG } from './page-window.ts'
import { isQuitting } from './quitting.ts'
import { isInReach, LIVE, livePlace } from './window-places.ts'
import { workAreaAt } from './work-area.ts'

/**
 * Showing the window also activates the application, which would normally bring the main window forward. An activation
 * within this time doesn't.
 */
const LIVE_SELF_ACTIVATE_MS = 1500
const WARM_AGAIN_MS = 1500

let liveWindow: DesktopWindow | null = null
let isNeverShown = false
let selfActivateUntil = 0

export function showLiveWindow(bounds?: Rectangle | null, options: { focus?: boolean } = {}): void {
  const window = ensureLive(bounds)
  // A window that was loaded ahead of time gets its place only when it is first shown, since the display may have
  // changed. Later it stays where the user has put it, unless that display is gone: the system moves visible windows to
  // another one, but perhaps not hidden ones.
  if (isNeverShown || !isInReach(window.bounds(), desktop.screen.all())) {
    window.setBounds(livePlace(workAreaAt(bounds)))
  }
  isNeverShown = false
  if (options.focus === false) {
    window.showInactive()
    return
  }
  selfActivateUntil = Date.now() + LIVE_SELF_ACTIVATE_MS
  window.show()
  window.focus()
}

export function hideLiveWindow(): void {
  liveWindow?.hide()
}

/** Sends an event to the live window alone. For what changes with every word and is shown nowhere else. */
export function tellLiveWindow<E extends EventName>(event: E, ...payload: PushedEvents[E]): void {
  liveWindow?.send(event, ...payload)
}

export function hasLiveWindow(): boolean {
  return liveWindow !== null
}

export function isLiveWindowVisible(): boolean {
  return liveWindow?.isVisible() ?? false
}

/** Whether the application was probably activated only because the live window has been shown. */
export function liveWindowJustFocused(): boolean {
  return Date.now() < selfActivateUntil
}

/**
 * Puts the window away when nothing is being recorded. Its page closes it for good, since only the page knows whether it shows a
 * summary that the chat doesn't have yet.
 */
export function leaveLiveWindow(): void {
  hideLiveWindow()
  tellLiveWindow('live:leave')
}

/** Closes the window for good, and with it the state of its page. A new one is loaded for the next meeting. */
export function destroyLiveWindow(): void {
  if (!liveWindow) return
  liveWindow.destroy()
  liveWindow = null
  setTimeout(warmLiveWindow, WARM_AGAIN_MS).unref()
}

/** Loads the window's page ahead of time, so that it shows at once when a meeting begins. */
export function warmLiveWindow(): void {
  if (isQuitting() || liveWindow) return
  ensureLive(null)
  isNeverShown = true
}

function ensureLive(bounds: Rectangle | null | undefined): DesktopWindow {
  if (liveWindow && !liveWindow.isDestroyed()) return liveWindow
  const options = {
    route: 'live',
    title: 'Ombrel',
    ...LIVE,
    ...livePlace(workAreaAt(bounds)),
    minWidth: 380,
    minHeight: 520,
    frame: false,
    resizable: true,
    movable: true,
    fullscreenable: false,
  }
  const window = openPageWindow(SURFACE_BG, options, (place) => {
    if (isQuitting()) return
    liveWindow = null
    showLiveWindow(null, { focus: false })
    liveWindow!.setBounds(place)
  })
  window.on('close', (event) => {
    if (isQuitting()) return
    event.prevent()
    window.hide()
  })
  window.on('closed', () => {
    if (liveWindow === window) liveWindow = null
  })
  window.on('console-error', (message) => console.error('[live renderer]', message))
  liveWindow = window
  return window
}
