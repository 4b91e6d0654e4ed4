// Keeps earlier versions of each memory, and a log of all changes. When that fails, memories are still saved.

import { appendFileSync, copyFileSync, existsSync, mkdirSync, rmSync, statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import type { MemoryVersion } from '../../shared/contract/bot-memory.ts'
import { byCharacters } from '../../shared/text.ts'
import { flushSoon, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { entriesOf, sizeOf } from '../foundation/read-folder.ts'
import { readText, readTextFile } from '../foundation/read-text.ts'
import { memoryPath } from './memory-file.ts'

/**
 * Who changes a memory. "user" stands for everything that the user has asked for, which is always written; "gardener"
 * is the tidying at night.
 */
export type MemoryWriter = 'user' | 'chat' | 'gardener' | 'calendar' | 'meeting' | 'usage'

const VERSIONS_KEPT = 10
const LOG_BYTES = 256 * 1024
const LOG_LINES = 2000

const folderOf = (name: string) => dataPath('memory', '.history', name)
const changeLog = () => folderOf('CHANGES.md')

/** Keeps a copy of a memory's file before it is overwritten or deleted. Returns false when that fails. */
export function keepVersion(name: string, change: 'update' | 'delete', by: MemoryWriter): boolean {
  try {
    const folder = folderOf(name)
    mkdirSync(folder, { recursive: true })
    // Listed before the new version is there. After the clock was set back, the new one would sort among the old ones
    // and could be deleted.
    const earlier = versionsIn(folder)
    const version = unusedPath(folder)
    copyFileSync(memoryPath(name), version)
    // The date of the file is that of the memory, which the copy needs when it is brought back.
    const { atime, mtime } = statSync(memoryPath(name))
    utimesSync(version, atime, mtime)
    flushSoon(version)
    for (const file of earlier.slice(0, 1 - VERSIONS_KEPT)) rmSync(join(folder, file), { force: true })
    logChange(name, change, by)
    return true
  } catch {
    return false
  }
}

/** Returns the names of the files, the oldest first. */
function versionsIn(folder: string): string[] {
  const files = entriesOf(folder).map((entry) => entry.name)
  return files.filter((file) => file.endsWith('.md')).sort(byCharacters)
}

/** Names a version after the time, so that versions sort by age. Two within one millisecond get different names. */
function unusedPath(folder: string): string {
  for (let at = Date.now(); ; at++) {
    const path = join(folder, fileOfTime(at))
    if (!existsSync(path)) return path
  }
}

const fileOfTime = (at: number) => `${new Date(at).toISOString().replace(/[:.]/g, '-').slice(0, 23)}.md`

export function logChange(
  name: string,
  change: 'add' | 'update' | 'delete' | 'archive' | 'pause',
  by: MemoryWriter | 'expiry',
): void {
  const time = new Date().toISOString().slice(0, 16).replace('T', ' ')
  try {
    mkdirSync(dataPath('memory', '.history'), { recursive: true })
    appendFileSync(changeLog(), `- ${time} ${change} ${name} (${by})\n`)
    if (sizeOf(changeLog()) <= LOG_BYTES) return
    const lines = readTextFile(changeLog()).split('\n')
    writeFileAtomicSync(changeLog(), lines.slice(-LOG_LINES).join('\n'))
  } catch {
    // The log is not worth an error. If the disk is full, saving the memory itself fails too, and that is reported.
  }
}

const CONTENT_CHANGE = /^- (\d{4}-\d{2}-\d{2}) (\d{2}:\d{2}) (?:add|update) ([a-z0-9-]+) \((.*)\)$/

/**
 * Returns when the content of each memory last changed, to the minute, by the name of the memory. Changes by `except`
 * don't count.
 */
export function lastContentChanges(except?: MemoryWriter): Map<string, number> {
  const times = new Map<string, number>()
  for (const line of readText(changeLog()).split('\n')) {
    const [, day, time, name, by] = CONTENT_CHANGE.exec(line) ?? []
    if (!name || by === except) continue
    const at = Date.parse(`${day}T${time}Z`)
    if (at > (times.get(name) ?? 0)) times.set(name, at)
  }
  return times
}

/** Returns a memory as it was before its last change, or its last one up to a time. Null if no version was kept. */
export function latestVersion(name: string, until?: number): MemoryVersion | null {
  const isMeant = (file: string) => until === undefined || file <= fileOfTime(until)
  const file = versionsIn(folderOf(name)).findLast(isMeant)
  return file === undefined ? null : versionIn(name, file)
}

/** Returns a memory as it was before its last changes, the latest first. */
export function earlierVersions(name: string): MemoryVersion[] {
  return versionsIn(folderOf(name))
    .reverse()
    .map((file) => versionIn(name, file))
}

function versionIn(name: string, file: string): MemoryVersion {
  const path = join(folderOf(name), file)
  return { name, page: readTextFile(path), updatedAt: Math.round(statSync(path).mtimeMs) }
}

const CHANGE = /^- \S+ \S+ (\w+) ([a-z0-9-]+) \((.*)\)$/

/**
 * Returns the memories that the gardener has deleted, the latest first, those of them that the user has brought back, and
 * those that the user has deleted.
 */
export function deletedAtNight(): { away: string[]; broughtBack: Set<string>; byUser: Set<string> } {
  const [away, broughtBack, byUser] = [new Set<string>(), new Set<string>(), new Set<string>()]
  for (const line of readText(changeLog()).split('\n')) {
    const [, change, name, by] = CHANGE.exec(line) ?? []
    if (!name) continue
    const wasAway = away.delete(name)
    byUser.delete(name)
    if (change === 'delete') broughtBack.delete(name)
    // What goes with a meeting was deleted by the user, too.
    if (change === 'delete' && (by === 'user' || by === 'meeting')) byUser.add(name)
    if (change === 'delete' && by === 'gardener') away.add(name)
    if (wasAway && change === 'add' && by === 'user') broughtBack.add(name)
  }
  return { away: [...away].reverse(), broughtBack, byUser }
}

/** Returns who changed a memory last. The log only goes back some time, so this may be unknown. */
export function lastWriter(name: string): string | undefined {
  return /\((.*)\)$/.exec(lastChange(name))?.[1]
}

/** Whether the file of a memory is gone although Ombrel didn't delete it. Then the user has deleted it by hand. */
export function wasDeletedByHand(name: string): boolean {
  return !existsSync(memoryPath(name)) && / (?:add|update) [a-z0-9-]+ \(/.test(lastChange(name))
}

/**
 * Whether the file of an earlier memory is gone although Ombrel didn't delete it. Unlike `wasDeletedByHand`, this also
 * finds files that the user had written by hand.
 */
export function isMissing(name: string): boolean {
  return !existsSync(memoryPath(name)) && !/ (?:delete|archive) [a-z0-9-]+ \(/.test(lastChange(name))
}

/** Whether the last thing that happened to a project is that Ombrel paused it, since nothing was heard of it. */
export function isPausedUnasked(name: string): boolean {
  const news = linesAbout(name).filter((line) => !line.includes(' update ') || !line.endsWith(' (gardener)'))
  return news.at(-1)?.includes(' pause ') ?? false
}

function lastChange(name: string): string {
  return linesAbout(name).findLast((line) => !line.includes(' pause ')) ?? ''
}

function linesAbout(name: string): string[] {
  const changes = readText(changeLog()).split('\n')
  return changes.filter((line) => line.includes(` ${name} (`))
}
