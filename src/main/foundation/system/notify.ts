import { desktop } from '../../../platform/desktop.ts'

/** Tells the user something in whatever application they are. Where that can't be, nothing fails for it. */
export function notify(title: string, body: string, onClick?: () => void): void {
  try {
    if (desktop.notifications.isSupported()) desktop.notifications.show({ title, body, onClick })
  } catch (error) {
    console.warn('[notify] nothing could be shown:', error)
  }
}
