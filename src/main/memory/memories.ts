// What Ombrel remembers about the user: one file for each memory, which the user may read and edit too. The time of a file is
// the date of what it says.
//
// Each change reads the file, decides and writes without a pause, so that of two changes at once the second knows the first.

import { rmSync, statSync, utimesSync } from 'node:fs'
import type { MemoryEntry, MemoryMeta, ProjectState } from '../../shared/contract/memory.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { createHook } from '../foundation/hook.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { readText, readTextFile } from '../foundation/read-text.ts'
import { cleanAliases, cleanPeople } from './clean-fields.ts'
import { loadEvidence } from './evidence.ts'
import { noteForgotten } from './forgotten.ts'
import { keepVersion, lastNews, logChange, type MemoryWriter } from './history.ts'
import {
  coerceState,
  coerceTopic,
  coerceType,
  indexLine,
  inLine,
  isIsoDate,
  type MemoryFile,
  nameOfFile,
  normalizeName,
  parseMemoryFile,
  withoutAbsent,
  writtenMemory,
} from './memory-file.ts'
import { AGENT_SKILLS, mayWrite } from './write-gate.ts'

/** The memories are no longer what they were, by Ombrel or by hand. */
export const memoriesChanged = createHook()

interface KnownFile {
  /** Any change of the file moves this time, also one that keeps its date. */
  changed: number
  size: number
  inode: number
  page: string
  memory: MemoryFile
}

/** By path. Each answer of the assistant looks at all memories, and few of them have changed since the last. */
const known = new Map<string, KnownFile>()
let isChangeUntold = false

const pathOf = (name: string) => dataPath('memory', `${name}.md`)

/** Null when there is no such memory. Throws when it can't be read: it must not be taken for missing and overwritten. */
function look(name: string, path = pathOf(name)): MemoryFile | null {
  const file = statSync(path, { throwIfNoEntry: false })
  if (!file?.isFile()) return null
  const before = known.get(path)
  if (before?.changed === file.ctimeMs && before.size === file.size && before.inode === file.ino) {
    return before.memory
  }
  const page = readTextFile(path)
  let updatedAt = Math.round(file.mtimeMs)
  const dateBefore = before?.page === page ? before.memory.entry.updatedAt : null
  if (dateBefore !== null && updatedAt > dateBefore) {
    // Backups and synchronisation touch files, which makes no memory newer.
    updatedAt = dateBefore
    setFileDate(path, dateBefore)
  }
  if (updatedAt !== dateBefore) isChangeUntold = true
  const memory = parseMemoryFile(name, page, updatedAt)
  known.set(path, { changed: file.ctimeMs, size: file.size, inode: file.ino, page, memory })
  return memory
}

function setFileDate(path: string, at: number): void {
  try {
    utimesSync(path, at / 1000, at / 1000)
  } catch {
    // It is only right until the next start, then.
  }
}

/** All memories, the newest first. Those that have not changed are the same objects as before: nobody may change them. */
export async function loadEntries(): Promise<MemoryEntry[]> {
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
function lookQuietly(name: string, path?: string): MemoryFile | null {
  try {
    return look(name, path)
  } catch {
    return null
  }
}

export function readMemory(name: string): MemoryEntry | null {
  return look(normalizeName(name))?.entry ?? null
}

export async function listMemories(): Promise<MemoryMeta[]> {
  const evidence = loadEvidence()
  return (await loadEntries()).map((entry) => {
    const { count = 1 } = evidence.get(entry.name) ?? {}
    return { ...withoutBody(entry), ...(count > 1 && { evidence: count }) }
  })
}

function withoutBody({ body, ...meta }: MemoryEntry): MemoryMeta {
  return meta
}

export interface MemorySaveInput {
  name: string
  description?: string
  type?: string
  body?: string
  source?: string
  /** YYYY-MM-DD. Without it the memory stays for good, also one that had an end before. */
  expires?: string
  /** A list, or a text with commas. */
  aliases?: unknown
  /** A new memory that nobody has confirmed; null confirms one. */
  status?: 'provisional' | null
  state?: string
  topic?: string
  /** As `aliases`. */
  people?: unknown
  sensitive?: boolean
  /** When it became known, if not now; "keep" for tidying, which makes no memory newer. */
  date?: number | 'keep'
  by?: MemoryWriter
}

/**
 * Adds a memory or changes the one of that name. What is absent stays as it was, except description, type, text and end.
 * Null when it may not be written: the user had it forgotten, or it is about health or money and the user didn't ask.
 */
export async function saveMemory(input: MemorySaveInput): Promise<MemoryEntry | null> {
  const entry = store(input)
  if (entry) await regenerateIndex()
  return entry
}

/** Whether `saveMemory` would answer null. */
export function writeBlocked(input: MemorySaveInput): boolean {
  const { by = 'chat' } = input
  if (by === 'user') return false
  const old = readMemory(input.name) ?? undefined
  return !mayWrite(withChanges(old, input), by, !old)
}

function store(input: MemorySaveInput): MemoryEntry | null {
  const { by = 'chat' } = input
  const name = normalizeName(input.name)
  const previous = look(name)
  const old = previous?.entry
  const entry = withChanges(old, input)
  if (!mayWrite(entry, by, !old)) return null

  if (!old) logChange(name, 'add', by)
  else if (saysOther(old, entry)) keepVersion(name, 'update', by)
  const page = writtenMemory({ entry, extra: previous?.extra ?? [] })
  writeFileAtomicSync(pathOf(name), page, undefined, entry.updatedAt)
  known.delete(pathOf(name))
  return entry
}

function saysOther(old: MemoryEntry, entry: MemoryEntry): boolean {
  return old.body !== entry.body || old.description !== entry.description || old.type !== entry.type
}

function withChanges(old: MemoryEntry | undefined, input: MemorySaveInput): MemoryEntry {
  const type = coerceType(input.type)
  const aliases = input.aliases === undefined ? old?.aliases : cleanAliases(input.aliases)
  const people = input.people === undefined ? old?.people : cleanPeople(input.people)
  return withoutAbsent({
    name: normalizeName(input.name),
    description: inLine(input.description ?? ''),
    type,
    updatedAt: dateOf(old?.updatedAt ?? 0, input.date),
    source: inLine(input.source ?? '') || old?.source,
    expires: isIsoDate(input.expires) ? input.expires : undefined,
    aliases: aliases?.length ? aliases : undefined,
    status: statusOf(old, input.status),
    state: coerceState(type, input.state ?? old?.state),
    topic: coerceTopic(input.topic) ?? old?.topic,
    people: people?.length ? people : undefined,
    sensitive: (input.sensitive ?? old?.sensitive) || undefined,
    body: (input.body ?? '').trim(),
  })
}

/** What is confirmed never becomes doubtful again. */
function statusOf(
  old: MemoryEntry | undefined,
  status: MemorySaveInput['status'],
): 'provisional' | undefined {
  if (status === null) return undefined
  return old ? old.status : status
}

/** Never in the future, nor before what the memory said last. */
function dateOf(before: number, date: MemorySaveInput['date']): number {
  const now = Date.now()
  const wanted = date === 'keep' ? before : Number(date)
  return wanted > 0 ? Math.round(Math.min(now, Math.max(before, wanted))) : now
}

/** Deletes it; what the user deletes Ombrel does not learn again by itself. */
export async function deleteMemory(given: string, by: MemoryWriter = 'chat'): Promise<void> {
  const name = normalizeName(given)
  const entry = readMemory(name)
  if (entry) {
    // A full disk still deletes: what nobody could bring back goes only when the user wants it gone.
    if (!keepVersion(name, 'delete', by) && by !== 'user') {
      throw new Error("That memory wasn't deleted — its last version can't be kept.")
    }
    if (by === 'user' && name !== AGENT_SKILLS) forget(entry)
    rmSync(pathOf(name), { force: true })
  }
  await regenerateIndex()
}

function forget(entry: MemoryEntry): void {
  try {
    noteForgotten(entry)
  } catch {
    // The store has logged it; the memory goes all the same.
  }
}

/** Gives a memory other words to be found by; topic and people only when it has none. */
export async function setMemoryAliases(
  name: string,
  aliases?: unknown,
  { topic, people }: Pick<MemorySaveInput, 'topic' | 'people'> = {},
): Promise<void> {
  const entry = readMemory(name)
  if (!entry) return
  await saveMemory({
    ...entry,
    aliases: aliases ?? entry.aliases,
    topic: entry.topic ?? topic,
    people: entry.people ?? people,
    by: 'gardener',
    date: 'keep',
  })
}

/** Whether that changed anything. */
export async function setProjectState(
  name: string,
  state: ProjectState,
  by: MemoryWriter = 'gardener',
): Promise<boolean> {
  const entry = readMemory(name)
  if (entry?.type !== 'project' || (entry.state ?? 'active') === state) return false
  return (await saveMemory({ ...entry, state, by, date: 'keep' })) !== null
}

/** How many of them were not confirmed before. */
export async function confirmMemories(names: string[]): Promise<number> {
  const giveWay = givingWay()
  let confirmed = 0
  for (const name of names) {
    const entry = lookQuietly(normalizeName(name))?.entry
    if (entry?.status && store({ ...entry, status: null, by: 'gardener', date: 'keep' })) confirmed++
    await giveWay()
  }
  if (confirmed > 0) await regenerateIndex()
  return confirmed
}

const MINUTE_MS = 60_000

/** What others than the gardener have changed since, the newest first. */
export async function memoriesChangedSince(since: number): Promise<MemoryMeta[]> {
  const news = lastNews('gardener')
  // The log knows the minute only. A memory may be new and yet carry the date of an old meeting.
  const sinceMinute = since - (since % MINUTE_MS)
  const isChanged = ({ name, updatedAt }: MemoryEntry) =>
    updatedAt > since || (news.get(name) ?? -1) >= sinceMinute
  return (await loadEntries()).filter(isChanged).map(withoutBody)
}

let indexRuns = 0

/** Writes the list of all memories, for the user and for other programs. Ombrel itself never reads it. */
export async function regenerateIndex(): Promise<void> {
  const run = ++indexRuns
  const entries = await loadEntries()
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
