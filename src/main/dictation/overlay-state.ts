// The state of the overlay, a small window over all applications that shows the running dictation.

import type { DictationMode, DictationOverlayState } from '../../shared/contract/dictation.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import {
  hideDictationOverlay,
  sendDictationState,
  showDictationOverlay,
} from '../windows/dictation-overlay.ts'
import { type Dictation, wordsOf } from './current-dictation.ts'

/** How long an error or a notice is shown. */
export const ERROR_MS = 2600
export const SUCCESS_MS = 900

let shown: DictationOverlayState = stateOf('hidden', 'fix')
let hiding: NodeJS.Timeout | undefined

export function getDictationOverlayState(): DictationOverlayState {
  return shown
}

/** Shows the current step of a dictation and its recognised words. */
export function showProgress(dictation: Dictation): void {
  const { mode, isLocked, phase, sessionId } = dictation
  const step = phase === 'recording' ? (sessionId ? 'listening' : 'starting') : 'processing'
  publish({ phase: step, mode, locked: isLocked, text: wordsOf(dictation) })
}

/** Shows how a dictation has ended, and hides the overlay after `ms`. */
export function showEnd(
  phase: 'success' | 'notice' | 'error',
  mode: DictationMode,
  message: Texts | undefined,
  ms: number,
): void {
  publish({ ...stateOf(phase, mode), ...(message && { message: message[resolveUiLanguage()] }) })
  hiding = setTimeout(hideOverlay, ms, mode)
}

export function hideOverlay(mode: DictationMode = 'fix'): void {
  publish(stateOf('hidden', mode))
}

function publish(state: DictationOverlayState): void {
  // Otherwise the end of an earlier dictation would soon hide what is shown now.
  clearTimeout(hiding)
  shown = state
  if (state.phase === 'hidden') hideDictationOverlay()
  else showDictationOverlay()
  sendDictationState(state)
}

function stateOf(phase: DictationOverlayState['phase'], mode: DictationMode): DictationOverlayState {
  return { phase, mode, locked: false, text: '' }
}
