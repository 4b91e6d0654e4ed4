// What the user had Ombrel forget, so that it does not learn the same again by itself.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { isRecord, text, texts } from '../../shared/untrusted.ts'
import { tellsApart } from '../../shared/words/particulars.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { listFile } from '../foundation/state-file.ts'
import { likenessTo } from './likeness.ts'
import { mayNameOnePerson } from './same-person.ts'

interface Forgotten {
  name: string
  description: string
  aliases: string[]
  at: number
}

const ROWS_KEPT = 300

/** The oldest first. */
const file = listFile<Forgotten>(
  () => dataPath('memory', '.forgotten.json'),
  (stored) =>
    stored.flatMap((row) => {
      if (!isRecord(row) || typeof row.name !== 'string') return []
      const { name, description, aliases, at } = row
      return [{ name, description: text(description), aliases: texts(aliases), at: Number(at) || 0 }]
    }),
)

export function recordForgotten({ name, description, aliases = [] }: MemoryEntry): void {
  const others = file.read().filter((row) => row.name !== name)
  keep([...others, { name, description, aliases, at: Date.now() }].slice(-ROWS_KEPT))
}

export function isForgotten(candidate: MemoryEntry): boolean {
  return file.read().some(isSameMatter(candidate))
}

/** The user speaks of it again, and so may others. */
export function allowLearningAgain(candidate: MemoryEntry): void {
  const isLifted = isSameMatter(candidate)
  const rows = file.read()
  const others = rows.filter((row) => !isLifted(row))
  if (others.length < rows.length) keep(others)
}

function keep(rows: Forgotten[]): void {
  try {
    file.write(rows)
  } catch {
    // The store has logged it. What the user deletes or has remembered is gone or written all the same.
  }
}

const SAME_MATTER = 0.55

/**
 * Memories that are written by a pattern say nearly the same of every person, every meeting and every rule for summaries; the
 * name tells them apart.
 */
const BY_PATTERN = /^(?:person|rhythm|date|usual|habit|summary-style)-/

function isSameMatter(candidate: MemoryEntry): (row: Forgotten) => boolean {
  const likeness = likenessTo(candidate)
  const isApart = tellsApart(candidate.description)
  return (row) => {
    if (row.name === candidate.name) return true
    if (BY_PATTERN.test(candidate.name)) return false
    // Two colleagues of one surname have nearly the same words.
    if (candidate.type === 'person' && !mayNameOnePerson(row.name, candidate.name)) return false
    // "Mara reports to Lena" was forgotten, and Tom does too.
    return likeness(row) >= SAME_MATTER && !isApart(row.description)
  }
}
