/*
 * Lets a page list the dictation history, retry or remove an entry by its id, and restore one. The
 * history module does the work and holds the entries.
 */
import type { HistoryRequests } from '../../../shared/contract/history.ts'
import { text } from '../../../shared/untrusted.ts'
import {
  listHistory,
  removeHistoryEntry,
  restoreHistoryEntry,
  retryDictation,
} from '../../dictation/dictation-history.ts'
import type { HandlersOf } from './handlers.ts'

export const historyHandlers: HandlersOf<HistoryRequests> = {
  'history:list': listHistory,
  'history:retry': (id) => retryDictation(text(id)),
  'history:remove': (id) => removeHistoryEntry(text(id)),
  'history:restore': restoreHistoryEntry,
}
