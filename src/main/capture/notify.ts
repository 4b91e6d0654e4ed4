import { desktop } from '../../platform/desktop.ts'

/** Tells the user in whatever application they are what became of something that they asked for. */
export function notify(title: string, body: string): void {
  try {
    if (desktop.notifications.isSupported()) desktop.notifications.show({ title, body })
  } catch (error) {
    console.warn('[capture] no notification could be shown:', error)
  }
}
