// Opens links that begin with `ombrel://`. They come from the menu-bar agent, from web pages, and from the command line
// when Ombrel is started a second time.

import { desktop, type Rectangle } from '../../platform/desktop.ts'
import { errMsg } from '../../shared/text.ts'
import { number } from '../../shared/untrusted.ts'
import { runningWork } from '../foundation/running-work.ts'
import { dismissFailedStart } from '../recording/pending-start.ts'
import { pullShared } from '../sharing/received/pull-shared.ts'
import { destroyLiveWindow, showLiveWindow } from '../windows/live-window.ts'
import { focusMainWindow, getMainWindow, sendToMainWindow } from '../windows/main-window.ts'
import { togglePopover } from '../windows/popover.ts'
import { iconPlaceInPoints } from '../windows/window-places.ts'

const SCHEME = 'ombrel://'
const TRAY_TOGGLE = 'ombrel://tray/toggle'
const JOIN_TOKEN = /^[\w-]{16,128}$/

/** A link that has arrived before the desktop was ready. Only the latest one is kept. */
let parkedLink: string | null = null

export function isDeepLink(text: string): boolean {
  return text.startsWith(SCHEME)
}

export function handleDeepLink(url: string): void {
  if (!isDeepLink(url)) return
  if (!desktop.application.isReady()) {
    parkedLink = url
    return
  }
  const link = URL.parse(url)
  if (!link) {
    focusMainWindow()
    return
  }
  switch (`${link.host}${link.pathname}`) {
    case 'tray/toggle':
      toggleFromTray(trayBounds(link.searchParams))
      return
    case 'setup/google':
      sendToMainWindow('open-chat')
      sendToMainWindow('chat-preset', '/setup google')
      return
    case 'team/join':
    case 'team/join/': {
      const token = link.searchParams.get('token') ?? ''
      if (JOIN_TOKEN.test(token)) sendToMainWindow('team:join-link', token)
      else focusMainWindow()
      return
    }
  }
  focusMainWindow()
  if (link.host === 'tray') return
  if (link.host === 'shared') void openShared()
  // The browser opens this link at the end of a sign-in, or when a service was connected.
  else getMainWindow()?.send('connections-changed')
}

/** Fetches the shared pages before it shows them, since the user has followed a link to one of them in an e-mail. */
async function openShared(): Promise<void> {
  await pullShared().catch((error) => console.warn(`[share] pull: ${errMsg(error)}`))
  sendToMainWindow('open-shared')
}

/** Returns whether the menu-bar agent has started the application. Then only the popover opens, not the main window. */
export function isTrayLaunch(): boolean {
  return parkedLink?.startsWith(TRAY_TOGGLE) ?? false
}

export function handleParkedLink(): void {
  const link = parkedLink
  parkedLink = null
  if (link) handleDeepLink(link)
}

function trayBounds(query: URLSearchParams): Rectangle | undefined {
  const read = (name: string) => number(query.get(name))
  const icon = { x: read('x'), y: read('y'), width: read('w'), height: read('h') }
  return icon.width > 0 && icon.height > 0 ? iconPlaceInPoints(icon, desktop.screen) : undefined
}

/**
 * Shows the live window during a meeting, and otherwise toggles the popover. To be quick, this doesn't ask the local
 * service: when the next poll finds a meeting, its window replaces the popover.
 */
function toggleFromTray(bounds: Rectangle | undefined): void {
  if (runningWork.isRecording || runningWork.isStartInFlight) {
    showLiveWindow(bounds)
    return
  }
  dismissFailedStart()
  destroyLiveWindow()
  togglePopover(bounds)
}
