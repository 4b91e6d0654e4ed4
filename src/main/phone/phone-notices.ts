// Notices in the main window about what comes from the phone.

import { sendToMainWindowQuiet } from '../windows/main-window.ts'

const told = new Set<string>()

/**
 * Tells the user about a problem that only they can solve. The mailbox is read every few minutes, so `matter`
 * identifies the problem and each one is told only once.
 */
export function tellOnce(matter: string, text: string): void {
  if (told.has(matter)) return
  told.add(matter)
  console.warn(`[mobileSync] ${text}`)
  sendToMainWindowQuiet('recording:notice', { text, action: 'settings' })
}

export const NO_KEY =
  "Your iPhone sent something, but this Mac couldn't get the account's sync key yet — it keeps trying. Check you're signed in and online."
export const OTHER_KEY =
  "Something from your iPhone was encrypted under a key this Mac doesn't have — an earlier pairing, most likely. On the iPhone, open that item and choose Send to Mac again."
export const NOT_ENCRYPTED =
  'Something unencrypted arrived in your iPhone mailbox and was left there. Update Ombrel on the iPhone if it is still sending the old way.'
export const UNREADABLE =
  "Something your iPhone sent couldn't be read on this Mac. Send it again from the phone."

export function tellSaved(title: string, source: string): void {
  const text = `Saved from your iPhone: “${title}” is in Knowledge${source && ` (from ${source})`}.`
  sendToMainWindowQuiet('recording:notice', { text, action: 'knowledge' })
}
