// Opens links that begin with `ombrel://`. They come from the menu-bar agent, from web pages, and from the command line
// when Ombrel is started a second time.

import { desktop } from '../../platform/desktop.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { pullShared } from '../sharing/received/pull-shared.ts'
import { focusMainWindow, getMainWindow, sendToMainWindow } from '../windows/main-window.ts'
import { menuBarIconClicked } from './menu-bar-icon.ts'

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
      menuBarIconClicked(link.searchParams)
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

/** Fetches the shared pages before it shows them, since the user has followed a link to one of them in an email. */
async function openShared(): Promise<void> {
  await tryOrLog('[share] pull', pullShared)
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
