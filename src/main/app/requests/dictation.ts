import type { DictationRequests } from '../../../shared/contract/dictation.ts'
import { flag, text } from '../../../shared/untrusted.ts'
import { isDictationMode } from '../../dictation/current-dictation.ts'
import { cancelDictation } from '../../dictation/endings.ts'
import { confirmDictation, triggerDictation } from '../../dictation/gestures.ts'
import { listHistory, removeHistoryEntry, restoreHistoryEntry } from '../../dictation/history.ts'
import { getDictationOverlayState } from '../../dictation/overlay-state.ts'
import { retryDictation } from '../../dictation/retry-dictation.ts'
import { setDictationInteractive } from '../../windows/dictation-overlay.ts'
import type { HandlersOf } from './handlers.ts'

export const dictationHandlers: HandlersOf<DictationRequests> = {
  'dictation:trigger': (mode) => {
    if (isDictationMode(mode)) triggerDictation(mode)
  },
  'dictation:state': getDictationOverlayState,
  'dictation:confirm': confirmDictation,
  'dictation:cancel': cancelDictation,
  'dictation:setInteractive': (interactive) => setDictationInteractive(flag(interactive)),
  'history:list': listHistory,
  'history:retry': (id) => retryDictation(text(id)),
  'history:remove': (id) => removeHistoryEntry(text(id)),
  'history:restore': restoreHistoryEntry,
}
