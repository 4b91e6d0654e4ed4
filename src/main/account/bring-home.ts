// Brings what was recorded or saved after a log-out to the other data of the account. Each file is moved or merged by
// itself, so an interruption loses nothing: the next start goes on with what is left.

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
import { temporaryName, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { freeName } from '../foundation/file-name.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'

/** These are made anew, or the account has its own. */
const LEFT_OUT = ['index', 'eval', 'gws', 'sync-key', 'email.txt']
/** What the user has made in `bot`. The other files there are Ombrel's own state, and those of the account hold. */
const JOINED_IN_BOT = ['conversation.json', 'todos.json']

export function bringHome(from: string, home: string): void {
  if (!existsSync(from)) return
  tryOrLog('[userSpace] what was made after the log-out waits for the next start', () => {
    for (const name of readdirSync(from)) {
      if (!LEFT_OUT.includes(name)) bring(join(from, name), join(home, name))
    }
    rmSync(from, { recursive: true })
    console.log('[userSpace] what was made after the log-out is with the account again')
  })
}

function bring(from: string, to: string): void {
  if (!lstatSync(to, { throwIfNoEntry: false })) {
    moveTo(from, to)
    return
  }
  // The user keeps this data on a disk that isn't connected now.
  if (!existsSync(to)) throw new Error(`${to} leads to a place that is missing`)
  const [late, own] = [lstatSync(from), statSync(to)]
  if (late.isDirectory() && own.isDirectory()) {
    // The pictures come first: a page has to name the new name of its picture before it is moved itself.
    const rank = (name: string) => (name === 'assets' ? 0 : 1)
    const names = readdirSync(from).sort((one, other) => rank(one) - rank(other))
    for (const name of names) bring(join(from, name), join(to, name))
  } else if (!(late.isFile() && own.isFile() && joinFiles(from, to))) {
    moveTo(from, underFreeName(from, to))
  }
}

/** Adds the content of a file to that of another. Returns false when they have to stay two. */
function joinFiles(from: string, to: string): boolean {
  const [late, own] = [readFileSync(from), readFileSync(to)]
  if (!late.equals(own)) {
    const joined = joinedText(to, own.toString(), late.toString())
    if (joined === null) return false
    writeFileAtomicSync(to, joined)
  }
  rmSync(from)
  return true
}

function joinedText(path: string, own: string, late: string): string | null {
  const folder = basename(dirname(path))
  if (folder === 'bot' && !JOINED_IN_BOT.includes(basename(path))) return own
  if (path.endsWith('.json')) {
    const [ownState, lateState] = [parsedJson(own), parsedJson(late)]
    const areWhole = ownState !== undefined && lateState !== undefined
    return areWhole ? JSON.stringify(joinedState(ownState, lateState), null, 2) : null
  }
  if (folder !== 'journal') return null
  // Both pages of a day begin alike, and go on with a line for each event.
  const known = new Set(own.split('\n'))
  const news = late.split('\n').filter((line) => !known.has(line))
  return `${own.trimEnd()}\n${news.join('\n')}\n`
}

function joinedState(own: unknown, late: unknown): unknown {
  if (Array.isArray(own) && Array.isArray(late)) {
    const known = new Set(own.map((item) => JSON.stringify(item)))
    return [...own, ...late.filter((item) => !known.has(JSON.stringify(item)))]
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
  if (basename(dirname(from)) === 'assets') renameInPages(dirname(dirname(from)), basename(from), name)
  return join(dirname(to), name)
}

function renameInPages(folder: string, from: string, to: string): void {
  for (const { name } of entriesOf(folder).filter((entry) => entry.name.endsWith('.md'))) {
    const text = readFileSync(join(folder, name), 'utf8')
    const renamed = text.replaceAll(`assets/${from}`, `assets/${to}`)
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
    cpSync(from, copy, { recursive: true, preserveTimestamps: true })
    renameSync(copy, to)
    rmSync(from, { recursive: true })
  }
}
