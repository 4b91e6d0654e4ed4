// The list of all memories, one a line.

import type { MemoryMeta } from '../../shared/contract/memory.ts'
import { dayOf } from '../../shared/dates/days.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { loadMemories } from './memories.ts'

/** Prompts list memories in the same way. */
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

/** Writes the list of all memories, for the user and for other programs. Ombrel itself never reads it. */
export async function regenerateIndex(): Promise<void> {
  const run = ++indexRuns
  const entries = await loadMemories()
  // A later run knows more.
  if (run !== indexRuns) return
  const lines = entries.length > 0 ? entries.map(indexLine) : ['(no memories yet)']
  const index = `# Memory index\n\n${lines.join('\n')}\n`
  const path = dataPath('memory', 'MEMORY.md')
  try {
    if (readText(path) !== index) writeFileAtomicSync(path, index)
  } catch {
    // The writer has logged it, and the change itself is stored. The next one writes the list again.
  }
}
