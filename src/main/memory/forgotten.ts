// Remembers which memories the user has deleted, so that Ombrel doesn't learn the same things again by itself.

import { existsSync } from 'node:fs'
import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { isRecord, text, texts } from '../../shared/untrusted.ts'
import { tellsApart } from '../../shared/words/particulars.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { listFile } from '../foundation/state-file.ts'
import { likenessTo } from './likeness.ts'
import { memoryPath } from './memory-file.ts'

interface Forgotten {
  name: string
  description: string
  aliases: string[]
  at: number
  /** Whether the profile of the user may tell it. */
  isInProfile: boolean
}

const ROWS_KEPT = 300

/** The deleted memories, the oldest first. */
const file = listFile<Forgotten>(
  () => dataPath('memory', '.forgotten.json'),
  (stored) =>
    stored.flatMap((row) => {
      if (!isRecord(row) || typeof row.name !== 'string') return []
      const { name, description, aliases, at } = row
      const isInProfile = row.isInProfile !== false
      return [
        { name, description: text(description), aliases: texts(aliases), at: Number(at) || 0, isInProfile },
      ]
    }),
)

export function recordForgotten(
  { name, description, aliases = [] }: Pick<MemoryEntry, 'name' | 'description' | 'aliases'>,
  isInProfile = true,
): void {
  const others = file.read().filter((row) => row.name !== name || row.isInProfile !== isInProfile)
  keep([...others, { name, description, aliases, at: Date.now(), isInProfile }].slice(-ROWS_KEPT))
}

/**
 * Makes the texts that sum up the memories count as outdated, without keeping what was deleted or corrected: Ombrel may learn the same
 * again elsewhere. The profile still holds if it doesn't tell that.
 */
export function outdateTextsAboutUser(isInProfile = true): void {
  recordForgotten({ name: '', description: '' }, isInProfile)
}

export function isForgotten(candidate: MemoryEntry): boolean {
  return file.read().some(isSameMatter(candidate))
}

/**
 * Returns when the user has last deleted or corrected a memory, or 0. An older text that sums up the memories may still mention it.
 * A time in the future is from before the clock was set back, and would outdate all texts until then.
 */
export function lastForgottenAt({ inProfile = false } = {}): number {
  const isMeant = ({ at, isInProfile }: Forgotten) => at <= Date.now() && (isInProfile || !inProfile)
  return file.read().findLast(isMeant)?.at ?? 0
}

/** Lets Ombrel learn this again, because the user has mentioned it again. */
export function allowLearningAgain(candidate: MemoryEntry): void {
  const isMeant = isSameMatter(candidate)
  const rows = file.read()
  const others = rows.filter((row) => !isMeant(row))
  if (others.length < rows.length) keep(others)
}

/** Memories whose files are there again, from a backup or another computer, are not deleted any more. */
export function allowReturned(): void {
  const rows = file.read()
  const others = rows.filter(({ name }) => !existsSync(memoryPath(name)))
  if (others.length < rows.length) keep(others)
}

function keep(rows: Forgotten[]): void {
  try {
    file.write(rows)
  } catch {
    // The error is already logged, and must not keep the user from deleting or saving a memory.
  }
}

/** Two memories that are at least this much alike are about the same thing. */
const SAME_MATTER = 0.55

/**
 * Memories with these names are written from a template, so those of two people or two meetings have nearly the same
 * words. Only their names tell them apart.
 */
const BY_PATTERN = /^(?:person|rhythm|date|usual|habit|summary-style)-/

/** Whether two names of memories may mean one person: "ann-lee" and "colleague-ann-lee" do, "ann-lee" and "bob-lee" don't. */
function mayNameOnePerson(one: string, other: string): boolean {
  const [words, others] = [one.split('-'), other.split('-')]
  return words.every((word) => others.includes(word)) || others.every((word) => words.includes(word))
}

function isSameMatter(candidate: MemoryEntry): (row: Forgotten) => boolean {
  const likeness = likenessTo(candidate)
  const isApart = tellsApart(candidate.description)
  return (row) => {
    if (row.name === candidate.name) return true
    // The calendar may give a colleague's name in another form, and their address always in the same.
    const isAddressed = row.aliases.some((alias) => alias.includes('@') && candidate.aliases?.includes(alias))
    if (isAddressed && candidate.type === 'person') return true
    if (`person-${row.name}` === candidate.name) return true
    if (BY_PATTERN.test(candidate.name)) return false
    // The memories of two colleagues with the same surname can have nearly the same words.
    if (candidate.type === 'person' && !mayNameOnePerson(row.name, candidate.name)) return false
    // After "Mara reports to Lena" was deleted, "Tom reports to Lena" can still be learned.
    return likeness(row) >= SAME_MATTER && !isApart(row.description)
  }
}
