// What the pill over all applications shows of a dictation.

import type { DictationMode, DictationOverlayState } from '../../shared/contract/dictation.ts'
import {
  hideDictationOverlay,
  sendDictationState,
  showDictationOverlay,
} from '../windows/dictation-overlay.ts'
import { type Dictation, wordsOf } from './current-dictation.ts'

/** How long an error or a notice stays, and how long a success. */
export const ERROR_MS = 2600
export const SUCCESS_MS = 900

let shown: DictationOverlayState = stateOf('hidden', 'fix')
let hiding: NodeJS.Timeout | undefined

export function getDictationOverlayState(): DictationOverlayState {
  return shown
}

/** Shows how far a running dictation is, with what was understood. */
export function showProgress(dictation: Dictation): void {
  const { mode, isLocked, phase, sessionId } = dictation
  const step = phase === 'recording' ? (sessionId ? 'listening' : 'starting') : 'processing'
  publish({ phase: step, mode, locked: isLocked, text: wordsOf(dictation) })
}

/** Says how a dictation ended, and goes away by itself. */
export function showEnd(
  phase: 'success' | 'notice' | 'error',
  mode: DictationMode,
  message: string | undefined,
  ms: number,
): void {
  publish(message === undefined ? stateOf(phase, mode) : { ...stateOf(phase, mode), message })
  hiding = setTimeout(hideOverlay, ms, mode)
}

export function hideOverlay(mode: DictationMode = 'fix'): void {
  publish(stateOf('hidden', mode))
}

/** Whatever is shown next, the end of an earlier dictation doesn't hide it. */
function publish(state: DictationOverlayState): void {
  clearTimeout(hiding)
  shown = state
  if (state.phase === 'hidden') hideDictationOverlay()
  else showDictationOverlay()
  sendDictationState(state)
}

function stateOf(phase: DictationOverlayState['phase'], mode: DictationMode): DictationOverlayState {
  return { phase, mode, locked: false, text: '' }
}
