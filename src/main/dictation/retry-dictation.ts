import type { DictationHistoryEntry } from '../../shared/contract/dictation.ts'
import { listHistory, updateHistoryEntry } from './history.ts'
import { runModel } from './run-model.ts'

const GONE = 'History entry not found'

/** Has the model try again with what was heard. Fails with a sentence for the user. */
export async function retryDictation(id: string): Promise<DictationHistoryEntry> {
  const entry = listHistory().find((one) => one.id === id)
  if (!entry) throw new Error(GONE)
  if (!entry.raw.trim()) throw new Error('Nothing was captured — nothing to retry')
  const result = await runModel(entry.mode, entry.raw)
  if (!result) throw new Error("The model didn't return anything — try again")
  const updated = updateHistoryEntry(id, { result, status: 'ok', error: undefined, retriedAt: Date.now() })
  if (!updated) throw new Error(GONE)
  return updated
}
