// Records when each memory was last used to answer the user. Memories that are never used sink in the ranking.

import { number, rowsIn } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'

interface Usage {
  lastUsedAt: number
  uses: number
}

const file = stateFile<Record<string, Usage>>(
  () => dataPath('memory', '.usage.json'),
  (stored) =>
    rowsIn(stored, ({ lastUsedAt, uses }) => ({ lastUsedAt: number(lastUsedAt), uses: number(uses) })),
)

/** Returns the uses by the name of the memory. */
export function loadUsage(): Map<string, Usage> {
  return new Map(Object.entries(file.read()))
}

export function markMemoriesUsed(names: string[]): void {
  if (names.length === 0) return
  const usage = loadUsage()
  for (const name of names) {
    usage.set(name, { lastUsedAt: Date.now(), uses: (usage.get(name)?.uses ?? 0) + 1 })
  }
  try {
    file.write(Object.fromEntries(usage))
  } catch {
    // The error is already logged, and the answer matters more.
  }
}
