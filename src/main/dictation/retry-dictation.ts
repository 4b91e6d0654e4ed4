// Lets the user try again from the history when a dictation was recorded but the model has failed.

import type { DictationHistoryEntry } from '../../shared/contract/history.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { listHistory, updateHistoryEntry } from './history.ts'
import { runModel } from './run-model.ts'

const NOT_FOUND = { en: 'History entry not found', zh: '这条记录已经不在了' }
const NOTHING = { en: 'Nothing was captured — nothing to retry', zh: '没录到内容，没有可重试的' }
const NO_REPLY = { en: "The model didn't return anything — try again", zh: '模型没有返回内容，再试一次' }

/**
 * Sends the recorded words to the model again and returns the changed entry. Throws a sentence for the user if that
 * fails.
 */
export async function retryDictation(id: string): Promise<DictationHistoryEntry> {
  const entry = listHistory().find((one) => one.id === id)
  if (!entry) throw new ErrorForUser(NOT_FOUND)
  if (!entry.raw.trim()) throw new ErrorForUser(NOTHING)
  const result = await runModel(entry.mode, entry.raw)
  if (!result) throw new ErrorForUser(NO_REPLY)
  const updated = updateHistoryEntry(id, { result, status: 'ok', error: undefined, retriedAt: Date.now() })
  if (!updated) throw new ErrorForUser(NOT_FOUND)
  return updated
}
