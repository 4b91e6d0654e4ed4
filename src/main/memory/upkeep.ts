// Keeps the folder of memories in order: moves expired memories away, and repairs dates that an earlier version got
// wrong.

import { existsSync, mkdirSync, renameSync, utimesSync } from 'node:fs'
import { type MemoryEntry, PROTECTED_MEMORY_TYPES } from '../../shared/contract/bot-memory.ts'
import { minuteOfDay } from '../../shared/dates/days.ts'
import { localDateStamp } from '../../shared/text.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { logDecision } from '../foundation/log/evaluation-log.ts'
import { readTextFile } from '../foundation/read-text.ts'
import { dateMemories, regenerateIndex } from './change-memories.ts'
import { lastContentChanges, logChange } from './history.ts'
import { loadMemories } from './memories.ts'
import { datedText, memoryPath } from './memory-file.ts'

/** Runs after each start of Ombrel and each night. */
export async function tidyMemories(): Promise<void> {
  await repairMemoryDates()
  await dateMemories()
  await archiveExpired()
  // The user may have written new memories by hand.
  await regenerateIndex()
}

/**
 * Moves expired memories into a folder of their own, except those about who the user is and what they want. A memory into which the
 * user has written has no end any more.
 */
async function archiveExpired(): Promise<void> {
  const today = localDateStamp()
  const expired = (await loadMemories()).filter(
    ({ expires, type }) => expires && expires < today && !PROTECTED_MEMORY_TYPES.includes(type),
  )
  const names = expired.map(({ name }) => name).filter(archive)
  if (names.length === 0) return
  logDecision('memory', { kind: 'archived', names })
}

function archive(name: string): boolean {
  try {
    mkdirSync(dataPath('memory', '.archive'), { recursive: true })
    renameSync(memoryPath(name), unusedPath(name))
  } catch {
    // The next night or start tries again.
    return false
  }
  logChange(name, 'archive', 'expiry')
  return true
}

/** Last year's trip may lie there under the same name. */
function unusedPath(name: string): string {
  const path = dataPath('memory', '.archive', `${name}.md`)
  return existsSync(path) ? dataPath('memory', '.archive', `${name}-${Date.now()}.md`) : path
}

interface Repair {
  name: string
  from: number
  to: number
}

/**
 * Earlier versions of Ombrel gave memories a new date when they only tidied them at night. This puts the right dates
 * back, once for each data folder.
 */
async function repairMemoryDates(): Promise<void> {
  const marker = dataPath('memory', '.history', 'date-repair.json')
  if (existsSync(marker)) return
  const entries = await loadMemories()
  if (entries.length === 0) return
  const changes = lastContentChanges()
  const repaired = entries.flatMap((entry) => repair(entry, changes.get(entry.name)))
  writeJsonAtomicSync(marker, { at: Date.now(), repaired })
  logDecision('memory', { kind: 'date-repair', repaired: repaired.length })
}

/** A file's date and the logged time of a change differ by less than this when both belong to the same change. */
const SAME_CHANGE_MS = 10 * 60_000
const NIGHT_BEGINS = 3 * 60
const NIGHT_ENDS = 6 * 60 + 30

/** Whether a file has its date from the hours in which earlier versions tidied up. */
export function isFromNight(at: number): boolean {
  const minutes = minuteOfDay(new Date(at))
  return minutes >= NIGHT_BEGINS && minutes <= NIGHT_ENDS
}

function repair({ name, updatedAt }: MemoryEntry, lastChange: number | undefined): Repair[] {
  if (lastChange === undefined || updatedAt - lastChange <= SAME_CHANGE_MS || !isFromNight(updatedAt))
    return []
  try {
    if (datedText(readTextFile(memoryPath(name)))) return []
    utimesSync(memoryPath(name), lastChange / 1000, lastChange / 1000)
    return [{ name, from: updatedAt, to: lastChange }]
  } catch {
    return []
  }
}
