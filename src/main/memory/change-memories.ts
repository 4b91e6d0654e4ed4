// Saves, corrects and deletes memories. Each change reads the file, decides and writes without a pause, so that of two changes
// at once the second knows the first.

import { rmSync } from 'node:fs'
import type { MemoryEntry, MemoryVersion, ProjectState } from '../../shared/contract/memory.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readTextFile } from '../foundation/read-text.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'
import { allowLearningAgain, recordForgotten } from './forgotten.ts'
import { keepVersion, logChange, type MemoryWriter } from './history.ts'
import { readMemory, writeMemory } from './memories.ts'
import {
  coerceState,
  coerceTopic,
  coerceType,
  inLine,
  isIsoDate,
  memoryPath,
  normalizeName,
  withoutAbsent,
} from './memory-file.ts'
import { regenerateIndex } from './memory-index.ts'
import { AGENT_SKILLS } from './own-names.ts'
import { isSensitive, privacyAfter } from './private-topics.ts'
import { mayWrite } from './write-gate.ts'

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
export function isWriteBlocked(input: MemorySaveInput): boolean {
  const old = readMemory(input.name) ?? undefined
  return !mayWrite(memoryFrom(input, old), input.by ?? 'chat', old)
}

function store(input: MemorySaveInput): MemoryEntry | null {
  const { by = 'chat' } = input
  const old = readMemory(input.name) ?? undefined
  const entry = memoryFrom(input, old)
  if (!mayWrite(entry, by, old)) return null

  // What the user speaks of again may be learned again.
  if (by === 'user') allowLearningAgain(entry)
  if (old && saysOther(old, entry)) keepVersion(entry.name, 'update', by)
  writeMemory(entry)
  if (!old) logChange(entry.name, 'add', by)
  return entry
}

function saysOther(old: MemoryEntry, entry: MemoryEntry): boolean {
  return old.body !== entry.body || old.description !== entry.description || old.type !== entry.type
}

/** The memory as it will be; `old` is how it was, if there was one. */
export function memoryFrom(input: MemorySaveInput, old?: MemoryEntry): MemoryEntry {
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
    ...privacyAfter(old, { topic: coerceTopic(input.topic), sensitive: input.sensitive || undefined }),
    people: people?.length ? people : undefined,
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

export function versionNow({ name, updatedAt }: MemoryEntry): MemoryVersion {
  return { name, page: readTextFile(memoryPath(name)), updatedAt }
}

/** Deletes it; what the user deletes Ombrel does not learn again by itself. Answers what can be restored. */
export async function deleteMemory(given: string, by: MemoryWriter = 'chat'): Promise<MemoryVersion | null> {
  const name = normalizeName(given)
  const entry = readMemory(name)
  const deleted = entry && versionNow(entry)
  if (entry) {
    // A full disk still deletes: what nobody could bring back goes only when the user wants it gone.
    if (!keepVersion(name, 'delete', by) && by !== 'user') {
      throw new Error("That memory wasn't deleted — its last version can't be kept.")
    }
    if (by === 'user' && name !== AGENT_SKILLS) recordForgotten(entry)
    rmSync(memoryPath(name), { force: true })
  }
  await regenerateIndex()
  return deleted
}

/** Puts a memory back as it was. Fails when something else is remembered under its name by now. */
export async function restoreMemory(version: MemoryVersion): Promise<void> {
  const { page, updatedAt, successor } = version
  const name = normalizeName(version.name)
  const now = readMemory(name)
  if (now && now.body !== successor) throw new Error('This memory has changed since, and stays as it is.')
  if (now) keepVersion(name, 'update', 'user')
  writeFileAtomicSync(memoryPath(name), page, undefined, updatedAt)
  if (!now) logChange(name, 'add', 'user')
  const restored = readMemory(name)!
  // It may have become private since.
  if (now && isSensitive(now) && !isSensitive(restored)) writeMemory({ ...restored, sensitive: true })
  allowLearningAgain(restored)
  await regenerateIndex()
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
    const entry = readMemory(name)
    if (entry?.status && store({ ...entry, status: null, by: 'gardener', date: 'keep' })) confirmed++
    await giveWay()
  }
  if (confirmed > 0) await regenerateIndex()
  return confirmed
}
