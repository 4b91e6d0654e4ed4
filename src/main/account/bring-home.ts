// Adds what was recorded or saved after a log-out to the account's other data. Each file is moved or merged by itself,
// so an interruption loses nothing: the next start goes on with what is left.

import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { basename, dirname, extname, join } from 'node:path'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { flushSync, temporaryName, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { freeName, writtenAs } from '../foundation/file-name.ts'
import { entriesOf, filesBelow } from '../foundation/read-folder.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'

const PICTURES = 'assets'
/** These are made anew, or the account has its own. */
const LEFT_OUT = ['index', 'eval', 'gws', 'sync-key', 'email.txt', 'HEARTBEAT.md']
/** What the user has made in `bot`. The other files there are Ombrel's own state, which the account already has. */
const JOINED_IN_BOT = ['conversation.json', 'todos.json']

/** Returns false when something could not be brought, as on a full disk. It waits for the next start. */
export function bringHome(from: string, home: string): boolean {
  if (!existsSync(from)) return true
  const isBrought = tryOrLog('[userSpace] what was made after the log-out waits for the next start', () => {
    const names = readdirSync(from).filter((name) => !LEFT_OUT.includes(name))
    if (!bringAll(names, from, home)) return false
    rmSync(from, { recursive: true })
    console.log('[userSpace] what was made after the log-out is with the account again')
    return true
  })
  return isBrought ?? false
}

/** Returns whether everything has come. What fails doesn't hold up the rest. */
function bringAll(names: string[], from: string, to: string): boolean {
  const isBrought = (name: string) =>
    tryOrLog(`[userSpace] ${join(from, name)} waits`, () => bring(join(from, name), join(to, name))) ?? false
  // The pictures come first: a page has to name the new name of its picture before it is moved itself.
  if (names.includes(PICTURES) && !isBrought(PICTURES)) return false
  const others = names.filter((name) => name !== PICTURES)
  return others.map(isBrought).every(Boolean)
}

function bring(from: string, to: string): boolean {
  if (!lstatSync(to, { throwIfNoEntry: false })) {
    moveTo(from, to)
    return true
  }
  // The user keeps this data on a disk that isn't connected now.
  if (!existsSync(to)) throw new Error(`${to} leads to a place that is missing`)
  const [late, own] = [lstatSync(from), statSync(to)]
  if (late.isDirectory() && own.isDirectory()) return bringAll(readdirSync(from), from, to)
  if (!(late.isFile() && own.isFile() && joinFiles(from, to))) moveTo(from, underFreeName(from, to))
  return true
}

/** Adds the content of a file to that of another. Returns false when they have to stay two. */
function joinFiles(from: string, to: string): boolean {
  const [late, own] = [readFileSync(from), readFileSync(to)]
  if (!late.equals(own)) {
    const joined = joinedText(to, own.toString(), late.toString())
    if (joined === null) return false
    writeFileAtomicSync(to, joined)
    // The user may keep this data on another disk, and a power cut must not leave neither.
    flushSync(to)
  }
  rmSync(from)
  return true
}

function joinedText(path: string, own: string, late: string): string | null {
  const folder = basename(dirname(path))
  if (folder === 'bot' && !JOINED_IN_BOT.includes(basename(path))) return own
  if (path.endsWith('.json')) {
    const [ownState, lateState] = [parsedJson(own), parsedJson(late)]
    if (lateState === undefined) return null
    if (ownState !== undefined) return JSON.stringify(joinedState(ownState, lateState), null, 2)
    // Nothing could read the damaged file, so it would hide the other one.
    writeFileAtomicSync(`${path}.bad-${Date.now()}`, own)
    return late
  }
  return folder === 'journal' ? joinedDay(own, late) : null
}

/** Both pages of a day begin alike. The entries follow, which may have lines in common, such as a greeting. */
function joinedDay(own: string, late: string): string {
  const start = late.search(/^- /m)
  const [head, entries] = start < 0 ? [late, ''] : [late.slice(0, start), late.slice(start)]
  const known = new Set(own.split('\n'))
  const news = head.split('\n').filter((line) => line.trim() && !known.has(line))
  const added = [...news, ...(own.includes(entries) ? [] : [entries])]
  return added.length > 0 ? `${own.replace(/\n?$/, '\n')}${added.join('\n')}` : own
}

function joinedState(own: unknown, late: unknown): unknown {
  if (Array.isArray(own) && Array.isArray(late)) {
    // After a backup was restored, the same to-do may lie in both, and be ticked in one.
    const mark = (item: unknown) => (isRecord(item) && item.id) || JSON.stringify(item)
    const known = new Set(own.map(mark))
    return [...own, ...late.filter((item) => !known.has(mark(item)))]
  }
  if (!isRecord(own) || !isRecord(late)) return own
  const both = Object.keys(own).filter((key) => key in late)
  return {
    ...late,
    ...own,
    ...Object.fromEntries(both.map((key) => [key, joinedState(own[key], late[key])])),
  }
}

/** Returns a free path like `to`. Pages that show the file are changed to its new name. */
function underFreeName(from: string, to: string): string {
  const ending = extname(to)
  const isTaken = (stem: string) => [from, to].some((path) => existsSync(join(dirname(path), stem + ending)))
  const name = freeName(basename(to, ending), isTaken) + ending
  if (basename(dirname(from)) === PICTURES) renameInPages(dirname(dirname(from)), basename(from), name)
  return join(dirname(to), name)
}

function renameInPages(folder: string, from: string, to: string): void {
  for (const { name } of entriesOf(folder).filter((entry) => entry.name.endsWith('.md'))) {
    const text = readFileSync(join(folder, name), 'utf8')
    const link = `${PICTURES}/${to.replaceAll(' ', '%20')}`
    const renamed = writtenAs(from).reduce((page, one) => page.replaceAll(`${PICTURES}/${one}`, link), text)
    if (renamed !== text) writeFileAtomicSync(join(folder, name), renamed)
  }
}

function moveTo(from: string, to: string): void {
  mkdirSync(dirname(to), { recursive: true, mode: 0o700 })
  try {
    renameSync(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    // The user keeps this data on another disk.
    const copy = temporaryName(to)
    try {
      cpSync(from, copy, { recursive: true, preserveTimestamps: true })
      // Otherwise, a power cut could leave neither.
      for (const path of [...filesBelow(copy), copy]) flushSync(path)
      renameSync(copy, to)
      flushSync(dirname(to))
    } finally {
      // When that disk gets full, each start would leave another part of a copy there.
      rmSync(copy, { recursive: true, force: true })
    }
    rmSync(from, { recursive: true })
  }
}
