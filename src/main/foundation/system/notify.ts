import { desktop } from '../../../platform/desktop.ts'
import { createHook } from '../hook.ts'

/** The title and the text of a notification that the system has not shown, although the user has to know what it says. */
export const notificationRefused = createHook<[title: string, body: string, onClick?: () => void]>()

/**
 * Shows a notification of the system, which is visible in every application. Never throws, even where notifications
 * aren't possible. The user may click it hours later, so `onClick` leads to what it tells about.
 */
export function notify(title: string, body: string, onClick?: () => void): void {
  show(title, body, () => notificationRefused.emit(title, body, onClick), onClick)
}

/** Confirms what the user has just done, in a notification that they may miss. */
export function confirmInPassing(title: string, body: string, onClick?: () => void): void {
  show(title, body, undefined, onClick)
}

function show(title: string, body: string, onRefused = () => {}, onClick?: () => void): void {
  try {
    if (desktop.notifications.isSupported()) desktop.notifications.show({ title, body, onClick, onRefused })
    else onRefused()
  } catch (error) {
    console.warn('[notify] nothing could be shown:', error)
    onRefused()
  }
}
