/*
 * Connects the pages to dictation: they can trigger, confirm or cancel one, read the state of its
 * overlay and set whether the overlay is interactive. The work itself is done by the dictation and
 * window modules.
 */
import type { DictationRequests } from '../../../shared/contract/dictation.ts'
import { flag } from '../../../shared/untrusted.ts'
import { isDictationMode } from '../../dictation/current-dictation.ts'
import { cancelDictation } from '../../dictation/endings.ts'
import { confirmDictation, triggerDictation } from '../../dictation/gestures.ts'
import { getDictationOverlayState } from '../../dictation/overlay-state.ts'
import { setDictationInteractive } from '../../windows/dictation-overlay.ts'
import type { HandlersOf } from './handlers.ts'

export const dictationHandlers: HandlersOf<DictationRequests> = {
  'dictation:trigger': (mode) => {
    // An unknown mode is ignored without an error, so the page can't tell from the answer that
    // nothing was triggered.
    if (isDictationMode(mode)) triggerDictation(mode)
  },
  'dictation:state': getDictationOverlayState,
  'dictation:confirm': confirmDictation,
  'dictation:cancel': cancelDictation,
  'dictation:setInteractive': (interactive) => setDictationInteractive(flag(interactive)),
}
