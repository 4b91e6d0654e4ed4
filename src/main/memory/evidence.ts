// Counts how often the content of each memory was said. A memory without a row was said once.

import { number, rowsIn } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'

interface Evidence {
  count: number
  lastSeenAt: number
}

const file = stateFile<Record<string, Evidence>>(
  () => dataPath('memory', '.evidence.json'),
  (stored) =>
    rowsIn(stored, ({ count, lastSeenAt }) => ({ count: number(count), lastSeenAt: number(lastSeenAt) })),
)

/** Returns the counts by the name of the memory. */
export function loadEvidence(): Map<string, Evidence> {
  return new Map(Object.entries(file.read()))
}

/** Counts that this was said once more. `reset` begins again at one, for a memory that now says something else. */
export function recordEvidence(name: string, reset = false): void {
  const ledger = loadEvidence()
  const row = ledger.get(name)
  if (reset && !row) return
  ledger.set(name, { count: reset ? 1 : (row?.count ?? 1) + 1, lastSeenAt: Date.now() })
  try {
    file.write(Object.fromEntries(ledger))
  } catch {
    // The error is already logged, and a missed count is not worth telling the user.
  }
}
