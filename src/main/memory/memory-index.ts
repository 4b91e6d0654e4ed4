// Writes the file that lists all memories, one on each line.

import type { MemoryMeta } from '../../shared/contract/memory.ts'
import { dayOf } from '../../shared/dates/days.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { loadMemories } from './memories.ts'

/** The line for a memory, in the file and in prompts. */
export function indexLine({ name, type, state, status, updatedAt, description }: MemoryMeta): string {
  const marks = [
    type,
    state && state !== 'active' && state,
    status === 'provisional' && 'unconfirmed',
    dayOf(updatedAt),
  ]
  return `- ${name} [${marks.filter(Boolean).join(', ')}]${description && ` — ${description}`}`
}

let indexRuns = 0

/** Writes the list of all memories for the user and for other programs. Ombrel itself never uses it. */
export async function regenerateIndex(): Promise<void> {
  const run = ++indexRuns
  const entries = await loadMemories()
  // Another run began meanwhile. It has newer memories and writes them.
  if (run !== indexRuns) return
  const lines = entries.length > 0 ? entries.map(indexLine) : ['(no memories yet)']
  const index = `# Memory index\n\n${lines.join('\n')}\n`
  const path = dataPath('memory', 'MEMORY.md')
  try {
    if (readText(path) !== index) writeFileAtomicSync(path, index)
  } catch {
    // The error is logged by the function that writes files. The memory itself is saved, and the next change writes the
    // list again.
  }
}
