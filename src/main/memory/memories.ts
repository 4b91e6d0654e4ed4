// Reads what Ombrel remembers about the user. Each memory is a file of its own, which the user may also read and edit.
// The file says from when the memory is; after the user has edited it, the file's own date counts.

import { statSync, utimesSync } from 'node:fs'
import type { MemoryEntry, MemoryMeta } from '../../shared/contract/bot-memory.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { createHook } from '../foundation/hook.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { readTextFile, readToChange } from '../foundation/read-text.ts'
import { loadEvidence } from './evidence.ts'
import { allowReturned, recordForgotten } from './forgotten.ts'
import { isMissing, lastContentChanges, lastWriter, logChange, type MemoryWriter } from './history.ts'
import {
  datedText,
  memoryPath,
  nameOfFile,
  normalizeName,
  parseMemoryFile,
  writtenMemory,
} from './memory-file.ts'
import { listedMemories } from './memory-index.ts'
import { AGENT_SKILLS } from './reserved-names.ts'

/** Tells that memories were added, changed or deleted, by Ombrel or by the user in their files. */
export const memoriesChanged = createHook()

interface KnownFile {
  /** The file's `ctimeMs`, which every change moves, even one that keeps the modification time. */
  changedAt: number
  size: number
  inode: number
  page: string
  entry: MemoryEntry
}

/**
 * The files as they were last read, by path. Each answer of the assistant needs all memories, and few of them change.
 */
const known = new Map<string, KnownFile>()
let isChangeUntold = false

/** Reads the file of a memory if it has changed. Returns null when there is none. */
function readFile(name: string, path = memoryPath(name)): KnownFile | null {
  const file = statSync(path, { throwIfNoEntry: false })
  if (!file?.isFile()) return null
  const before = known.get(path)
  if (before?.changedAt === file.ctimeMs && before.size === file.size && before.inode === file.ino) {
    return before
  }
  const page = readTextFile(path)
  let fileDate = Math.round(file.mtimeMs)
  const dateBefore = before?.page === page ? before.entry.updatedAt : null
  if (dateBefore !== null && fileDate > dateBefore) {
    // Backups and synchronisation change a file's date without changing its text. That doesn't make the memory newer.
    fileDate = dateBefore
    setFileDate(path, dateBefore)
  }
  const entry = parseMemoryFile(name, page, fileDate)
  if (entry.updatedAt !== dateBefore) isChangeUntold = true
  const now = { changedAt: file.ctimeMs, size: file.size, inode: file.ino, page, entry }
  known.set(path, now)
  return now
}

function setFileDate(path: string, at: number): void {
  try {
    utimesSync(path, at / 1000, at / 1000)
  } catch {
    // The right date is in `known`, and so lasts until Ombrel quits.
  }
}

/**
 * Returns all memories, the newest first. Callers must not change them, since the next call returns the same objects.
 */
export async function loadMemories(): Promise<MemoryEntry[]> {
  const giveWay = givingWay()
  const entries: MemoryEntry[] = []
  const paths = new Set<string>()
  const folder = dataPath('memory')
  for (const file of entriesOf(folder)) {
    const name = nameOfFile(file.name)
    const path = `${folder}/${file.name}`
    const memory = name && readFileIfPossible(name, path)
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
  if (isChangeUntold) {
    isChangeUntold = false
    noticeDeletedFiles(entries)
    memoriesChanged.emit()
  }
  return entries.sort((one, other) => other.updatedAt - one.updatedAt)
}

/** A memory that the user has deleted with another program is as forgotten as one that they have deleted in Ombrel. */
function noticeDeletedFiles(present: MemoryEntry[]): void {
  allowReturned()
  // Memories that the user has written by hand may all lack a description.
  const said = new Set(present.flatMap(({ description }) => description || []))
  for (const memory of listedMemories()) {
    const { name } = memory
    if (name === AGENT_SKILLS || !isMissing(name)) continue
    // Otherwise the file only has another name.
    if (!said.has(memory.description)) recordForgotten(memory)
    logChange(name, 'delete', 'user')
  }
}

/** Returns null for a file that can't be read, so that it doesn't keep the others from being read. */
function readFileIfPossible(name: string, path: string): KnownFile | null {
  try {
    return readFile(name, path)
  } catch {
    return null
  }
}

/**
 * Returns null when there is no such memory. Throws when its file can't be read, so that nobody takes the memory for
 * missing and overwrites it.
 */
export function readMemory(name: string): MemoryEntry | null {
  // No memory has a name without letters or digits.
  return /[\p{L}\p{N}]/u.test(name) ? (readFile(normalizeName(name))?.entry ?? null) : null
}

/**
 * Writes a memory into its file, and leaves there what the user has added. Only `change-memories.ts` may call this: it
 * checks first whether the memory may be written, and keeps the earlier version.
 */
export function writeMemory(entry: MemoryEntry): void {
  const path = memoryPath(entry.name)
  const { page = '' } = readFile(entry.name) ?? {}
  // The page has characters that could not be decoded. `readToChange` throws when writing it back would lose them.
  if (page.includes('\ufffd')) readToChange(path)
  writeFileAtomicSync(path, writtenMemory(entry, page), undefined, entry.updatedAt)
  // Otherwise the next read would take a newer date of an unchanged text for the work of a backup, and undo it.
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

/**
 * Returns the memories that anybody but the gardener, which tidies them at night, has changed since then, newest first.
 */
export async function memoriesChangedSince(since: number): Promise<MemoryMeta[]> {
  // A memory that was written just now may carry the date of an old meeting, so the log of changes counts too.
  const logged = lastContentChanges('gardener')
  // The log has times to the minute.
  const sinceMinute = since - (since % MINUTE_MS)
  const isChanged = ({ name, updatedAt }: MemoryEntry) =>
    updatedAt > since || (logged.get(name) ?? -1) >= sinceMinute
  return (await loadMemories()).filter(isChanged).map(withoutBody)
}

/** The log has times to the minute, and Ombrel writes the file within a moment of the line in the log. */
const SAME_CHANGE_MS = MINUTE_MS + 3000

/** Whether the user has changed what a memory says in its file, since Ombrel wrote that. */
export function isEditedByHand({ name, updatedAt }: MemoryEntry): boolean {
  const dated = datedText(readFile(name)?.page ?? '')
  if (dated) return !dated.isSame
  // The file of an earlier version only has its own date.
  return updatedAt > (lastContentChanges().get(name) ?? Number.POSITIVE_INFINITY) + SAME_CHANGE_MS
}

/**
 * Returns the memories whose files don't say from when their texts are: those of earlier versions, and those that the user has edited.
 * A file that is wholly the user's doesn't have to say so.
 */
export async function undatedMemories(): Promise<MemoryEntry[]> {
  return (await loadMemories()).filter(({ name }) => {
    const { page = '' } = readFile(name) ?? {}
    const dated = datedText(page)
    return dated ? !dated.isSame : /^name:/m.test(splitFrontmatter(page).front)
  })
}

/** Whether one of these writers was the last to change a memory, and nobody has edited its file since. */
export function isAsLeftBy(writers: MemoryWriter[], memory: MemoryEntry): boolean {
  const last = lastWriter(memory.name)
  return writers.some((writer) => writer === last) && !isEditedByHand(memory)
}
