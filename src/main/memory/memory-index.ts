// The file that lists all memories, one on each line, for the user and for other programs.

import type { MemoryMeta } from '../../shared/contract/bot-memory.ts'
import { dayOf } from '../../shared/dates/days.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'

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

const path = () => dataPath('memory', 'MEMORY.md')

export function writeIndex(entries: MemoryMeta[]): void {
  const lines = entries.length > 0 ? entries.map(indexLine) : ['(no memories yet)']
  const index = `# Memory index\n\n${lines.join('\n')}\n`
  try {
    if (readText(path()) !== index) writeFileAtomicSync(path(), index)
  } catch {
    // The error is logged by the function that writes files. The memory itself is saved, and the next change writes the
    // list again.
  }
}

/** Returns the memories that there were when the list was last written. */
export function listedMemories(): Pick<MemoryMeta, 'name' | 'description'>[] {
  const lines = readText(path()).matchAll(/^- ([a-z0-9-]+) \[[^\]\n]*\](?: — (.*))?$/gm)
  return [...lines].map(([, name = '', description = '']) => ({ name, description }))
}
