import { desktop } from '../../../platform/desktop.ts'

/**
 * Shows a notification of the system, which is visible in every application. Never throws, even where notifications
 * aren't possible.
 */
export function notify(title: string, body: string, onClick?: () => void): void {
  try {
    if (desktop.notifications.isSupported()) desktop.notifications.show({ title, body, onClick })
  } catch (error) {
    console.warn('[notify] nothing could be shown:', error)
  }
}
