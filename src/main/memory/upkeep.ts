// What keeps the folder of memories in order over time.

import { existsSync, mkdirSync, renameSync, utimesSync } from 'node:fs'
import { type MemoryEntry, PROTECTED_MEMORY_TYPES } from '../../shared/contract/memory.ts'
import { localDateStamp } from '../../shared/text.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { logDecision } from '../foundation/log/evaluation-log.ts'
import { lastContentChanges, logChange } from './history.ts'
import { loadMemories } from './memories.ts'
import { memoryPath } from './memory-file.ts'
import { regenerateIndex } from './memory-index.ts'

/** Once after the start, and never in its way. */
export async function tidyMemories(): Promise<void> {
  await archiveExpired()
  await repairMemoryDates()
}

/** Puts aside the memories whose last day is over. */
async function archiveExpired(): Promise<void> {
  const today = localDateStamp()
  const expired = (await loadMemories()).filter(
    ({ expires, type }) => expires && expires < today && !PROTECTED_MEMORY_TYPES.includes(type),
  )
  const names = expired.map(({ name }) => name).filter(archive)
  if (names.length === 0) return
  await regenerateIndex()
  logDecision('memory', { kind: 'archived', names })
}

function archive(name: string): boolean {
  try {
    mkdirSync(dataPath('memory', '.archive'), { recursive: true })
    renameSync(memoryPath(name), dataPath('memory', '.archive', `${name}.md`))
  } catch {
    // It is tried again with the next start.
    return false
  }
  logChange(name, 'archive', 'expiry')
  return true
}

interface Repair {
  name: string
  from: number
  to: number
}

/**
 * Earlier versions tidied the memories at night in a way that made them look new. Their dates are put back once for each data
 * folder.
 */
async function repairMemoryDates(): Promise<void> {
  const marker = dataPath('memory', '.history', 'date-repair.json')
  if (existsSync(marker)) return
  const entries = await loadMemories()
  if (entries.length === 0) return
  const news = lastContentChanges()
  const repaired = entries.flatMap((entry) => repair(entry, news.get(entry.name)))
  writeJsonAtomicSync(marker, { at: Date.now(), repaired })
  if (repaired.length > 0) await regenerateIndex()
  logDecision('memory', { kind: 'date-repair', repaired: repaired.length })
}

/** Between a change of a memory and its line in the log lie moments. */
const SAME_CHANGE_MS = 10 * 60_000
const NIGHT_BEGINS = 3 * 60
const NIGHT_ENDS = 6 * 60 + 30

function repair({ name, updatedAt }: MemoryEntry, saidLast: number | undefined): Repair[] {
  if (saidLast === undefined || updatedAt - saidLast <= SAME_CHANGE_MS) return []
  const date = new Date(updatedAt)
  const minutes = date.getHours() * 60 + date.getMinutes()
  if (minutes < NIGHT_BEGINS || minutes > NIGHT_ENDS) return []
  try {
    utimesSync(memoryPath(name), saidLast / 1000, saidLast / 1000)
    return [{ name, from: updatedAt, to: saidLast }]
  } catch {
    return []
  }
}
