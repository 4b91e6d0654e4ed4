// What became of the memories: earlier versions of each, and a log of all changes. Neither may ever keep a memory from being
// saved.

import { appendFileSync, copyFileSync, existsSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { byCharacters } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { entriesOf, sizeOf } from '../foundation/read-folder.ts'
import { readText, readTextFile } from '../foundation/read-text.ts'
import { memoryPath } from './memory-file.ts'

/** Who changes memories. What "user" writes was asked for, and nothing holds it back. */
export type MemoryWriter = 'user' | 'chat' | 'gardener' | 'calendar' | 'meeting' | 'usage'

const VERSIONS_KEPT = 10
const LOG_BYTES = 256 * 1024
const LOG_LINES = 2000

const folderOf = (name: string) => dataPath('memory', '.history', name)
const changeLog = () => folderOf('CHANGES.md')

/** Keeps the file as it is now, before it is overwritten or deleted. False when that is not possible. */
export function keepVersion(name: string, change: 'update' | 'delete', by: MemoryWriter): boolean {
  try {
    const folder = folderOf(name)
    mkdirSync(folder, { recursive: true })
    // Without the new one: after the clock was set back, it isn't the last by its name.
    const earlier = entriesOf(folder).map((entry) => entry.name)
    copyFileSync(memoryPath(name), unusedPath(folder))
    const old = earlier
      .filter((file) => file.endsWith('.md'))
      .sort(byCharacters)
      .slice(0, 1 - VERSIONS_KEPT)
    for (const file of old) rmSync(join(folder, file), { force: true })
    logChange(name, change, by)
    return true
  } catch {
    return false
  }
}

/** Named by the time, so that the names sort by it; two changes within a millisecond keep two versions. */
function unusedPath(folder: string): string {
  for (let at = Date.now(); ; at++) {
    const stamp = new Date(at).toISOString().replace(/[:.]/g, '-').slice(0, 23)
    const path = join(folder, `${stamp}.md`)
    if (!existsSync(path)) return path
  }
}

export function logChange(
  name: string,
  change: 'add' | 'update' | 'delete' | 'archive',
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
    // The change itself shows whether the disk still takes anything.
  }
}

const NEWS = /^- (\d{4}-\d{2}-\d{2}) (\d{2}:\d{2}) (?:add|update) ([a-z0-9-]+) \((.*)\)$/

/** When each memory last said something new, to the minute. */
export function lastContentChanges(except?: MemoryWriter): Map<string, number> {
  const news = new Map<string, number>()
  for (const line of readText(changeLog()).split('\n')) {
    const [, day, time, name, by] = NEWS.exec(line) ?? []
    if (!name || by === except) continue
    const at = Date.parse(`${day}T${time}Z`)
    if (at > (news.get(name) ?? 0)) news.set(name, at)
  }
  return news
}

/** Who changed a memory last, as far as the log still says. */
export function lastWriter(name: string): string | undefined {
  return /\((.*)\)$/.exec(lastChange(name))?.[1]
}

/** Whether the file of a memory has gone without Ombrel's doing: then the user has thrown it away. */
export function wasDeletedByHand(name: string): boolean {
  return !existsSync(memoryPath(name)) && / (?:add|update) [a-z0-9-]+ \(/.test(lastChange(name))
}

function lastChange(name: string): string {
  const changes = readText(changeLog()).split('\n')
  return changes.findLast((line) => line.includes(` ${name} (`)) ?? ''
}
