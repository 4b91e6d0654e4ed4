// Lets the user try again from the history when a dictation was recorded but the model has failed.

import type { DictationHistoryEntry } from '../../shared/contract/dictation.ts'
import { listHistory, updateHistoryEntry } from './history.ts'
import { runModel } from './run-model.ts'

const NOT_FOUND = 'History entry not found'

/**
 * Sends the recorded words to the model again and returns the changed entry. Throws a sentence for the user if that
 * fails.
 */
export async function retryDictation(id: string): Promise<DictationHistoryEntry> {
  const entry = listHistory().find((one) => one.id === id)
  if (!entry) throw new Error(NOT_FOUND)
  if (!entry.raw.trim()) throw new Error('Nothing was captured — nothing to retry')
  const result = await runModel(entry.mode, entry.raw)
  if (!result) throw new Error("The model didn't return anything — try again")
  const updated = updateHistoryEntry(id, { result, status: 'ok', error: undefined, retriedAt: Date.now() })
  if (!updated) throw new Error(NOT_FOUND)
  return updated
}
