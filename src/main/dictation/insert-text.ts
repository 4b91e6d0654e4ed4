// Brings the text to where the user types: by way of the clipboard, which then gets back what was on it.

import { desktop } from '../../platform/desktop.ts'
import { shortcutLabel } from '../../shared/shortcut-label.ts'
import { delay } from '../foundation/delay.ts'
import { type Dictation, forget, isCurrent } from './current-dictation.ts'
import { isKeyMonitorRunning, lacksPastePermission, pasteInFront } from './key-monitor.ts'
import { SUCCESS_MS, showEnd } from './overlay-state.ts'

/** The application in front takes the text from the clipboard in its own time. */
const CLIPBOARD_RESTORE_MS = 400
const ARRIVING_MS = 100
export const COPIED_MS = 4000

export const PERMISSION_MSG = 'Grant Accessibility in System Settings → Privacy & Security, then try again'

const pasteKeys = shortcutLabel('CommandOrControl+V', process.platform === 'darwin')
export const COPIED = `Copied to clipboard — press ${pasteKeys} to insert`

/** `keep` stores the text in the history, and tells whether it could: the clipboard may lose it again only then. */
export async function insertText(dictation: Dictation, text: string, keep: () => boolean): Promise<void> {
  dictation.phase = 'inserting'
  const giveBack = dictation.endedByItself ? null : await paste(text)
  // The user waits for the text alone. A long history takes a moment to be written, so it comes after.
  if (giveBack) await delay(ARRIVING_MS)
  const isKept = keep()
  if (giveBack) await delay(CLIPBOARD_RESTORE_MS - ARRIVING_MS)
  // A helper that has ended meanwhile, or said that it may not paste, has not got that far.
  if (giveBack && canPaste()) {
    if (isKept) await giveBack().catch((error) => console.warn('[dictation] clipboard not restored:', error))
    return end(dictation, 'success', undefined, SUCCESS_MS)
  }
  if (dictation.endedByItself) return leaveOnClipboard(dictation, text, COPIED)
  const why = lacksPastePermission() ? `. ${PERMISSION_MSG}` : ''
  return leaveOnClipboard(dictation, text, `Copied to clipboard — paste with ${pasteKeys}${why}`)
}

/** Answers how the clipboard gets back what was on it; null when nobody takes the order. */
async function paste(text: string): Promise<(() => Promise<void>) | null> {
  if (!canPaste()) return null
  try {
    const giveBack = await desktop.clipboard.lendText(text)
    return (await pasteInFront()) ? giveBack : null
  } catch (error) {
    console.warn('[dictation] the clipboard refused:', error)
    return null
  }
}

function canPaste(): boolean {
  return isKeyMonitorRunning() && !lacksPastePermission()
}

async function leaveOnClipboard(dictation: Dictation, text: string, message: string): Promise<void> {
  try {
    await desktop.clipboard.writeText(text)
    end(dictation, 'error', message, COPIED_MS)
  } catch (error) {
    console.warn('[dictation] not copied:', error)
    end(dictation, 'error', "Couldn't copy it — it's in your dictation history", COPIED_MS)
  }
}

function end(
  dictation: Dictation,
  phase: 'success' | 'error',
  message: string | undefined,
  ms: number,
): void {
  if (isCurrent(dictation)) showEnd(phase, dictation.mode, message, ms)
  forget(dictation)
}
