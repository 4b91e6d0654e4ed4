// What Ombrel remembers about the user: one file for each memory, which the user may read and edit too. The time of a file is
// the date of what it says.

import { statSync, utimesSync } from 'node:fs'
import type { MemoryEntry, MemoryMeta } from '../../shared/contract/memory.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { createHook } from '../foundation/hook.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { readTextFile, readToChange } from '../foundation/read-text.ts'
import { loadEvidence } from './evidence.ts'
import { lastContentChanges } from './history.ts'
import { memoryPath, nameOfFile, normalizeName, parseMemoryFile, writtenMemory } from './memory-file.ts'

/** The memories are no longer what they were, by Ombrel or by hand. */
export const memoriesChanged = createHook()

interface KnownFile {
  /** Any change of the file moves this time, also one that keeps its date. */
  changed: number
  size: number
  inode: number
  page: string
  entry: MemoryEntry
}

/** By path. Each answer of the assistant looks at all memories, and few of them have changed since the last. */
const known = new Map<string, KnownFile>()
let isChangeUntold = false

function look(name: string, path = memoryPath(name)): KnownFile | null {
  const file = statSync(path, { throwIfNoEntry: false })
  if (!file?.isFile()) return null
  const before = known.get(path)
  if (before?.changed === file.ctimeMs && before.size === file.size && before.inode === file.ino) {
    return before
  }
  const page = readTextFile(path)
  let updatedAt = Math.round(file.mtimeMs)
  const dateBefore = before?.page === page ? before.entry.updatedAt : null
  if (dateBefore !== null && updatedAt > dateBefore) {
    // Backups and synchronisation touch files, which makes no memory newer.
    updatedAt = dateBefore
    setFileDate(path, dateBefore)
  }
  if (updatedAt !== dateBefore) isChangeUntold = true
  const entry = parseMemoryFile(name, page, updatedAt)
  const now = { changed: file.ctimeMs, size: file.size, inode: file.ino, page, entry }
  known.set(path, now)
  return now
}

function setFileDate(path: string, at: number): void {
  try {
    utimesSync(path, at / 1000, at / 1000)
  } catch {
    // It is only right until the next start, then.
  }
}

/** All memories, the newest first. Those that have not changed are the same objects as before: nobody may change them. */
export async function loadMemories(): Promise<MemoryEntry[]> {
  const giveWay = givingWay()
  const entries: MemoryEntry[] = []
  const paths = new Set<string>()
  const folder = dataPath('memory')
  for (const file of entriesOf(folder)) {
    const name = nameOfFile(file.name)
    const path = `${folder}/${file.name}`
    const memory = name && lookQuietly(name, path)
    if (memory) {
      entries.push(memory.entry)
      paths.add(path)
    }
    await giveWay()
  }
  for (const path of known.keys()) {
    if (paths.has(path)) continue
    known.delete(path)
    isChangeUntold = true
  }
  if (isChangeUntold) memoriesChanged.emit()
  isChangeUntold = false
  return entries.sort((one, other) => other.updatedAt - one.updatedAt)
}

/** For who looks at many: one that can't be read keeps nobody from the others. */
function lookQuietly(name: string, path?: string): KnownFile | null {
  try {
    return look(name, path)
  } catch {
    return null
  }
}

/** Null when there is no such memory. Throws when it can't be read: it must not be taken for missing and overwritten. */
export function readMemory(name: string): MemoryEntry | null {
  return look(normalizeName(name))?.entry ?? null
}

/**
 * Puts a memory into its file, where all that is the user's own stays. Only for `change-memories.ts`, which asks before
 * whether it may be written, and keeps the earlier version.
 */
export function writeMemory(entry: MemoryEntry): void {
  const path = memoryPath(entry.name)
  const { page = '' } = look(entry.name) ?? {}
  // Letters that could not be read would be lost for good.
  if (page.includes('\ufffd')) readToChange(path)
  writeFileAtomicSync(path, writtenMemory(entry, page), undefined, entry.updatedAt)
  // Or a newer date of the same text would be taken for that of a backup.
  known.delete(path)
}

export async function listMemories(): Promise<MemoryMeta[]> {
  const evidence = loadEvidence()
  return (await loadMemories()).map((entry) => {
    const { count = 1 } = evidence.get(entry.name) ?? {}
    return { ...withoutBody(entry), ...(count > 1 && { evidence: count }) }
  })
}

function withoutBody({ body, ...meta }: MemoryEntry): MemoryMeta {
  return meta
}

const MINUTE_MS = 60_000

/** What others than the gardener have changed since, the newest first. */
export async function memoriesChangedSince(since: number): Promise<MemoryMeta[]> {
  const news = lastContentChanges('gardener')
  // The log knows the minute only. A memory may be new and yet carry the date of an old meeting.
  const sinceMinute = since - (since % MINUTE_MS)
  const isChanged = ({ name, updatedAt }: MemoryEntry) =>
    updatedAt > since || (news.get(name) ?? -1) >= sinceMinute
  return (await loadMemories()).filter(isChanged).map(withoutBody)
}
