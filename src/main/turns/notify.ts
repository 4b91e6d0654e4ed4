import { clip, inOneLine } from '../../shared/text.ts'
import { notify } from '../foundation/notify.ts'
import { showBanner } from '../windows/banner-window.ts'

const CARD_CHARS = 200

/** Tells the user, wherever they are on the screen, what a scheduled task has come to. */
export function notifyScheduled(title: string, body: string): void {
  const text = clip(inOneLine(body), CARD_CHARS)
  try {
    showBanner({ kind: 'reminder', title, text })
  } catch (error) {
    console.warn('[notify] no banner could be shown:', error)
    notify(`Ombrel — ${title}`, text)
  }
}
