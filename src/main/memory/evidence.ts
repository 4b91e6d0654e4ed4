// How often the user has said a thing. Memories without a row were said once.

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

/** By the name of the memory. */
export function loadEvidence(): Map<string, Evidence> {
  return new Map(Object.entries(file.read()))
}

/** The user has said it again; `reset` when it now says something else, which was said once. */
export function recordEvidence(name: string, reset = false): void {
  const ledger = loadEvidence()
  const row = ledger.get(name)
  if (reset && !row) return
  ledger.set(name, { count: reset ? 1 : (row?.count ?? 1) + 1, lastSeenAt: Date.now() })
  try {
    file.write(Object.fromEntries(ledger))
  } catch {
    // The store has logged it, and a count is nothing to bother the user with.
  }
}
