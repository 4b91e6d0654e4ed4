// Brings the text to where the user types: by way of the clipboard, which then gets back what was on it.

import { desktop } from '../../platform/desktop.ts'
import { shortcutLabel } from '../../shared/shortcut-label.ts'
import { delay } from '../foundation/delay.ts'
import { type Dictation, forget, isCurrent } from './current.ts'
import { isKeyMonitorRunning, lacksPastePermission, pasteInFront } from './key-monitor.ts'
import { SUCCESS_MS, showEnd } from './overlay-state.ts'

/** The application in front takes the text from the clipboard in its own time. */
const CLIPBOARD_RESTORE_MS = 400
export const COPIED_MS = 4000

export const PERMISSION_MSG = 'Grant Accessibility in System Settings → Privacy & Security, then try again'

const paste = shortcutLabel('CommandOrControl+V', process.platform === 'darwin')
export const COPIED = `Copied to clipboard — press ${paste} to insert`

/** `isKept` says that the history has the text too, so that the clipboard may lose it again. */
export async function insertText(dictation: Dictation, text: string, isKept: boolean): Promise<void> {
  dictation.phase = 'inserting'
  if (dictation.endedByItself) return leaveOnClipboard(dictation, text, COPIED)
  if (await isPasted(text, isKept)) return end(dictation, 'success', undefined, SUCCESS_MS)
  const why = lacksPastePermission() ? `. ${PERMISSION_MSG}` : ''
  return leaveOnClipboard(dictation, text, `Copied to clipboard — paste with ${paste}${why}`)
}

async function isPasted(text: string, isKept: boolean): Promise<boolean> {
  if (!isKeyMonitorRunning() || lacksPastePermission()) return false
  try {
    const giveBack = await desktop.clipboard.lendText(text)
    if (!(await pasteInFront())) return false
    await delay(CLIPBOARD_RESTORE_MS)
    // A program that has ended meanwhile, or said that it may not paste, has not got that far.
    if (!isKeyMonitorRunning() || lacksPastePermission()) return false
    if (isKept) await giveBack()
    return true
  } catch (error) {
    console.warn('[dictation] the clipboard refused:', error)
    return false
  }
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
