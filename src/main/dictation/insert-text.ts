// Inserts the text of a dictation where the user types. The text is pasted from the clipboard, whose old content is
// then restored.

import { desktop } from '../../platform/desktop.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { delay } from '../foundation/delay.ts'
import { clearCurrentDictation, type Dictation, isCurrent } from './current-dictation.ts'
import { isKeyMonitorRunning, lacksPastePermission, pasteInFront } from './key-monitor.ts'
import { COPIED, NOT_COPIED, PASTE_NEEDS_PERMISSION, PASTE_YOURSELF } from './messages.ts'
import { SUCCESS_MS, showEnd } from './overlay-state.ts'

/** The other application needs some time to read the clipboard before the old content is restored. */
const CLIPBOARD_RESTORE_MS = 400
const ARRIVING_MS = 100
export const COPIED_MS = 4000

/**
 * Inserts the text, or leaves it on the clipboard if that isn't possible. `save` stores the text in the history and
 * returns whether that has worked. If not, the text also stays on the clipboard.
 */
export async function insertText(dictation: Dictation, text: string, save: () => boolean): Promise<void> {
  dictation.phase = 'inserting'
  const restoreClipboard = dictation.endedByItself ? null : await paste(text)
  // The user waits only for the text. A long history takes a moment to be written, so it is written after the text has
  // arrived.
  if (restoreClipboard) await delay(ARRIVING_MS)
  const isSaved = save()
  if (restoreClipboard) await delay(CLIPBOARD_RESTORE_MS - ARRIVING_MS)
  // If the key monitor has ended meanwhile or reported a missing permission, it has probably not pasted the text.
  if (restoreClipboard && canPaste()) {
    if (isSaved)
      await restoreClipboard().catch((error) => console.warn('[dictation] clipboard not restored:', error))
    return endWithMessage(dictation, 'success', undefined, SUCCESS_MS)
  }
  if (dictation.endedByItself) return leaveOnClipboard(dictation, text, COPIED)
  return leaveOnClipboard(dictation, text, lacksPastePermission() ? PASTE_NEEDS_PERMISSION : PASTE_YOURSELF)
}

/**
 * Pastes the text, and returns a function that restores the clipboard. Returns null if the text could not be pasted.
 */
async function paste(text: string): Promise<(() => Promise<void>) | null> {
  if (!canPaste()) return null
  try {
    const restoreClipboard = await desktop.clipboard.lendText(text)
    return (await pasteInFront()) ? restoreClipboard : null
  } catch (error) {
    console.warn('[dictation] the clipboard refused:', error)
    return null
  }
}

function canPaste(): boolean {
  return isKeyMonitorRunning() && !lacksPastePermission()
}

async function leaveOnClipboard(dictation: Dictation, text: string, message: Texts): Promise<void> {
  try {
    await desktop.clipboard.writeText(text)
    endWithMessage(dictation, 'error', message, COPIED_MS)
  } catch (error) {
    console.warn('[dictation] not copied:', error)
    endWithMessage(dictation, 'error', NOT_COPIED, COPIED_MS)
  }
}

function endWithMessage(
  dictation: Dictation,
  phase: 'success' | 'error',
  message: Texts | undefined,
  ms: number,
): void {
  if (isCurrent(dictation)) showEnd(phase, dictation.mode, message, ms)
  clearCurrentDictation(dictation)
}
