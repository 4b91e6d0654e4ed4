// Saves, corrects and deletes memories. Each change reads the file, decides and writes without waiting in between, so
// that when two changes come at once, the second sees the result of the first.

import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { clamp } from '../../shared/clamp.ts'
import type { MemoryEntry, MemoryVersion, ProjectState } from '../../shared/contract/bot-memory.ts'
import { mayQuoteMail } from '../../shared/memory-source.ts'
import { excerpt } from '../../shared/text.ts'
import { flushSoon, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { givingWay } from '../foundation/give-way.ts'
import { createHook } from '../foundation/hook.ts'
import { readTextFile } from '../foundation/read-text.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'
import { allowLearningAgain, outdateTextsAboutUser, recordForgotten } from './forgotten.ts'
import { isPausedUnasked, keepVersion, lastWriter, logChange, type MemoryWriter } from './history.ts'
import { mayWrite } from './may-write.ts'
import { isEditedByHand, loadMemories, readMemory, undatedMemories, writeMemory } from './memories.ts'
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
import { writeIndex } from './memory-index.ts'
import { isForProfile, isSensitive, privacyAfter } from './private-topics.ts'
import { AGENT_SKILLS } from './reserved-names.ts'

export interface MemorySaveInput {
  name: string
  description?: string
  type?: string
  body?: string
  source?: string
  /** YYYY-MM-DD. Without a date the memory never expires, even if it had a date before. */
  expires?: string
  /** A list, or a text with commas. */
  aliases?: unknown
  /** "provisional" for a new memory that the user has not confirmed; null to confirm an existing one. */
  status?: 'provisional' | null
  state?: string
  topic?: string
  /** A list, or a text with commas. */
  people?: unknown
  sensitive?: boolean
  /** Whether it may repeat what is in the user's mail. Without this, the source decides. */
  quotesMail?: boolean
  /** When this became known, if not now; "keep" leaves the date as it is, for changes that tell nothing new. */
  date?: number | 'keep'
  by?: MemoryWriter
}

/**
 * Adds a memory, or changes the one with that name. Fields that are absent stay as they were, except `description`,
 * `type`, `body` and `expires`, which are always replaced. Returns null when the memory may not be written: the user
 * has deleted it before, or it is about health or money and the user didn't ask for it.
 */
export async function saveMemory(input: MemorySaveInput): Promise<MemoryEntry | null> {
  const entry = store(input)
  if (entry) await regenerateIndex()
  return entry
}

/** Whether `saveMemory` would refuse to write this and return null. */
export function isWriteBlocked(input: MemorySaveInput): boolean {
  const old = readMemory(input.name) ?? undefined
  return !mayWrite(memoryFrom(input, old), input.by ?? 'chat', old)
}

/** The others write what changes nearly every day, or bring the texts about the user up to date themselves. */
const SAY_WHAT_IS_NEW: MemoryWriter[] = ['user', 'chat', 'meeting']

function store(input: MemorySaveInput): MemoryEntry | null {
  const { by = 'chat' } = input
  const old = readMemory(input.name) ?? undefined
  const entry = memoryFrom(input, old)
  if (!mayWrite(entry, by, old)) return null

  // The user had deleted this and now wants it remembered again, so Ombrel may learn it by itself again too.
  if (by === 'user') allowLearningAgain(entry)
  // Writing the file again makes its text look like Ombrel's.
  if (old && isEditedByHand(old)) logChange(entry.name, 'update', 'user')
  if (old && isContentChanged(old, entry)) {
    keepVersion(entry.name, 'update', by)
    if (SAY_WHAT_IS_NEW.includes(by)) outdateTextsAboutUser(isForProfile(old))
  }
  writeMemory(entry)
  if (!old) logChange(entry.name, 'add', by)
  return entry
}

function isContentChanged(old: MemoryEntry, entry: MemoryEntry): boolean {
  return old.body !== entry.body || old.description !== entry.description || old.type !== entry.type
}

/** Returns the memory as it will be after the change. `old` is the memory before, if there is one. */
export function memoryFrom(input: MemorySaveInput, old?: MemoryEntry): MemoryEntry {
  const type = coerceType(input.type)
  const aliases = input.aliases === undefined ? old?.aliases : cleanAliases(input.aliases)
  const people = input.people === undefined ? old?.people : cleanPeople(input.people)
  const source = inLine(input.source ?? '') || old?.source
  const body = (input.body ?? '').trim()
  return withoutAbsent({
    name: normalizeName(input.name),
    // Most prompts show nothing but the description.
    description: inLine(input.description ?? '') || beginningOf(body),
    type,
    updatedAt: dateOf(old?.updatedAt ?? 0, input.date),
    source,
    expires: isIsoDate(input.expires) ? input.expires : undefined,
    aliases: aliases?.length ? aliases : undefined,
    status: statusOf(old, input.status),
    state: coerceState(type, input.state ?? stateAfter(old, input)),
    ...privacyAfter(old, { topic: coerceTopic(input.topic), sensitive: input.sensitive || undefined }),
    people: people?.length ? people : undefined,
    quotesMail: mailMarkAfter(old, input, source),
    body,
  })
}

/** The description of a memory that has none of its own. */
export const beginningOf = (body: string) => excerpt(inLine(body), 0, 120)

/**
 * A memory that may repeat the user's mail keeps that mark whatever is changed, since a model may have worded the change with the
 * memory before it. "false" is only stored where the source would say otherwise.
 */
function mailMarkAfter(
  old: MemoryEntry | undefined,
  input: MemorySaveInput,
  source: string | undefined,
): boolean | undefined {
  if (mayQuoteMail(input) || (old && mayQuoteMail(old))) return true
  return mayQuoteMail({ source }) ? false : undefined
}

/** A project that Ombrel had paused by itself, since nothing was heard of it, goes on with the first news. */
function stateAfter(old: MemoryEntry | undefined, { body = '' }: MemorySaveInput): ProjectState | undefined {
  const isResumed = old?.state === 'paused' && body.trim() !== old.body && isPausedUnasked(old.name)
  return isResumed ? undefined : old?.state
}

/** A memory that was confirmed once never becomes provisional again. */
function statusOf(
  old: MemoryEntry | undefined,
  status: MemorySaveInput['status'],
): 'provisional' | undefined {
  if (status === null) return undefined
  return old ? old.status : status
}

/** Returns the new date of a memory, which is never in the future and never before its old date. */
function dateOf(before: number, date: MemorySaveInput['date']): number {
  const now = Date.now()
  const wanted = date === 'keep' ? before : Number(date)
  return wanted > 0 ? Math.round(clamp(wanted, before, now)) : now
}

export function versionNow({ name, updatedAt }: MemoryEntry): MemoryVersion {
  return { name, page: readTextFile(memoryPath(name)), updatedAt }
}

/** Called when the user has deleted a memory. */
export const memoryForgotten = createHook<[memory: MemoryEntry]>()

/**
 * Deletes a memory and returns what `restoreMemory` needs to bring it back. When the user deletes something, Ombrel
 * doesn't learn it again by itself.
 */
export async function deleteMemory(given: string, by: MemoryWriter = 'chat'): Promise<MemoryVersion | null> {
  const name = normalizeName(given)
  const entry = readMemory(name)
  const deleted = entry && versionNow(entry)
  if (entry) {
    // Without a kept version nobody can bring the memory back, so only the user may delete it then. The disk may be
    // full.
    if (!keepVersion(name, 'delete', by) && by !== 'user') {
      throw new Error("That memory wasn't deleted — its last version can't be kept.")
    }
    if (by === 'user' && name !== AGENT_SKILLS) recordForgotten(entry, isForProfile(entry))
    rmSync(memoryPath(name), { force: true })
    flushSoon(dirname(memoryPath(name)))
    if (by === 'user') memoryForgotten.emit(entry)
  }
  await regenerateIndex()
  return deleted
}

/** Deletes a memory because a part of it has to go. The `rest` is brought back as it was before that part was added. */
export async function reduceMemory({ name: reduced }: MemoryEntry, rest: MemoryVersion[]): Promise<void> {
  await deleteMemory(reduced, 'meeting')
  for (const { name, page, updatedAt } of rest.filter((part) => !readMemory(part.name))) {
    writeFileAtomicSync(memoryPath(name), page, undefined, updatedAt)
    logChange(name, 'add', 'gardener')
  }
  await regenerateIndex()
  outdateTextsAboutUser()
}

/** Brings back an earlier version of a memory. Throws when the memory has been changed in another way since. */
export async function restoreMemory(version: MemoryVersion): Promise<void> {
  const { page, updatedAt, successor } = version
  const name = normalizeName(version.name)
  const now = readMemory(name)
  if (now && now.body !== successor)
    throw new ErrorForUser({
      en: 'This memory has changed since, and stays as it is.',
      zh: '这条记忆后来又改过，所以保持不变。',
    })
  if (now) keepVersion(name, 'update', 'user')
  writeFileAtomicSync(memoryPath(name), page, undefined, updatedAt)
  if (!now) logChange(name, 'add', 'user')
  const restored = readMemory(name)!
  // The memory may have become private after this version, and must stay so.
  if (now && isSensitive(now) && !isSensitive(restored)) writeMemory({ ...restored, sensitive: true })
  allowLearningAgain(restored)
  await regenerateIndex()
}

/** Sets other words by which a memory is found. Sets its topic and people too, unless it already has them. */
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

/** For a project that nothing was heard of for a while. */
export async function pauseProject(name: string): Promise<void> {
  const entry = readMemory(name)
  if (!entry || !(await saveMemory({ ...entry, state: 'paused', by: 'gardener', date: 'keep' }))) return
  logChange(entry.name, 'pause', 'gardener')
}

/** Writes into the files of earlier versions, and into those that the user has edited, from when their texts are. */
export async function dateMemories(): Promise<void> {
  const giveWay = givingWay()
  for (const memory of await undatedMemories()) {
    // What the user has written isn't a guess, and has no end.
    const users = isEditedByHand(memory) && { status: null, expires: undefined }
    const dated = store({ ...memory, ...users, by: 'gardener', date: 'keep' })
    // Earlier versions didn't log when they paused a project.
    if (dated?.state === 'paused' && lastWriter(memory.name) !== 'user') {
      logChange(memory.name, 'pause', 'gardener')
    }
    await giveWay()
  }
}

let indexRuns = 0

/** Writes the list of all memories again. */
export async function regenerateIndex(): Promise<void> {
  const run = ++indexRuns
  const entries = await loadMemories()
  // Another run that began meanwhile has newer memories and writes them.
  if (run === indexRuns) writeIndex(entries)
}

/** Marks memories as confirmed, and returns how many of them had been provisional. */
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
