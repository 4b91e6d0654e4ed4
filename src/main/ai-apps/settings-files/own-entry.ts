// Ombrel's entry in the settings of another application, which tells it how to start Ombrel's own tool server.

import { existsSync, rmSync } from 'node:fs'
import { basename, isAbsolute } from 'node:path'
import { parse } from 'jsonc-parser'
import { errMsg } from '../../../shared/text.ts'
import { onlyText, parsedJson, record, texts } from '../../../shared/untrusted.ts'
import { fileBehind } from '../../foundation/atomic-write.ts'
import { fromHome } from '../../foundation/home-paths.ts'
import { readText } from '../../foundation/read-text.ts'
import { OWN_SERVER, ownServerEntry, serviceBinaryPath } from '../../service/supervision/service-binary.ts'
import { addJsonEntry, removeEmptyTable, removeJsonEntry } from './json-settings.ts'
import { readTomlEntry } from './own-toml-lines.ts'
import { type EditResult, rewriteFile } from './rewrite-file.ts'
import { forgetBefore, isFileOwn, isTableOwn, rememberBefore, textBefore } from './text-before.ts'
import { addTomlEntry, removeTomlEntry } from './toml-settings.ts'

/** How an application writes its settings. */
export type Flavor = 'json' | 'zed' | 'toml'

/** The names under which applications with JSON settings keep their tool servers. */
export const JSON_TABLES = { json: 'mcpServers', zed: 'context_servers' }

function withEntry(text: string, flavor: Flavor): string {
  return flavor === 'toml' ? addTomlEntry(text) : addJsonEntry(text, JSON_TABLES[flavor])
}

function withoutEntry(text: string, flavor: Flavor): string {
  return flavor === 'toml' ? removeTomlEntry(text) : removeJsonEntry(text, JSON_TABLES[flavor])
}

/** Adds the entry, or puts one of the same name right. Creates the file if there is none. */
export function addOwnEntry(path: string, flavor: Flavor): EditResult {
  const add = (earlier: string | null) => {
    const current = earlier ?? ''
    const next = withEntry(current, flavor)
    // When an entry is only corrected, what was there before it is known already.
    if (!readEntry(current, flavor).isPresent) {
      const isTableNew = flavor !== 'toml' && !(JSON_TABLES[flavor] in record(readLeniently(current)))
      rememberBefore(path, earlier, next, isTableNew)
    }
    return next
  }
  return rewriteFile(path, add, backupOf(path, flavor))
}

/** Takes the entry out again. A file that was made for it goes too, since some applications complain about an empty one. */
export function removeOwnEntry(path: string, flavor: Flavor): EditResult {
  if (isFileOwn(path, readText(path))) {
    try {
      rmSync(fileBehind(path))
      forgetBefore(path)
      return { ok: true, path, changed: true, deleted: true }
    } catch (error) {
      return { ok: false, path, reason: 'write', error: errMsg(error) }
    }
  }
  const remove = (current: string) => {
    const before = textBefore(path, current)
    if (before !== null) return before
    const next = withoutEntry(current, flavor)
    const isTableLeft = next !== current && flavor !== 'toml' && isTableOwn(path)
    return isTableLeft ? removeEmptyTable(next, JSON_TABLES[flavor]) : next
  }
  const result = rewriteFile(path, (current) => current && remove(current), backupOf(path, flavor))
  if (result.ok) forgetBefore(path)
  return result
}

const backupOf = (path: string, flavor: Flavor) =>
  ({ backup: isUsersOwn(readOwnEntry(path, flavor)) ? 'last' : 'first' }) as const

export interface OwnEntry {
  isPresent: boolean
  command?: string
  args?: string[]
  /** The address of a server that isn't started by a command. */
  url?: string
}

/**
 * Whether an entry with the name of Ombrel's leads to something else, which the user must have chosen. It is left alone until they ask
 * for a change.
 */
export function isUsersOwn({ command, url }: OwnEntry): boolean {
  if (!command) return Boolean(url)
  return ![SERVICE_PROGRAM, basename(serviceBinaryPath())].includes(basename(command))
}

const SERVICE_PROGRAM = 'ombrel-daemon'

export function readOwnEntry(path: string, flavor: Flavor): OwnEntry {
  return readEntry(readText(path), flavor)
}

function readEntry(text: string, flavor: Flavor): OwnEntry {
  if (flavor === 'toml') return readTomlEntry(text)
  const entry = record(record(readLeniently(text))[JSON_TABLES[flavor]])[OWN_SERVER]
  const { command, args, url, httpUrl, serverUrl } = record(entry)
  // Zed once kept the path and the arguments inside the command.
  const nested = record(command)
  return {
    isPresent: entry !== undefined && entry !== null,
    command: onlyText(command) ?? onlyText(nested.path),
    args: [args, nested.args].filter(Array.isArray).map(texts)[0],
    url: [url, httpUrl, serverUrl].map(onlyText).find(Boolean),
  }
}

/** Returns what can be read of a JSON text that may have comments, and errors. */
export function readLeniently(text: string): unknown {
  // The built-in parser is much faster, and most files have no comments.
  const value = parsedJson(text)
  if (value !== undefined) return value
  try {
    return parse(text, [], { allowTrailingComma: true })
  } catch {
    // The parser can't read thousands of brackets inside each other.
    return undefined
  }
}

/** "stale" is an entry that can't start Ombrel's tool server. */
export type EntryState = 'ok' | 'stale' | 'none'

export function stateOfEntry({ isPresent, command, args = [] }: OwnEntry): EntryState {
  if (!isPresent) return 'none'
  if (!command) return 'stale'
  const program = fromHome(command)
  // The application looks for a program without a path by itself.
  if (!isAbsolute(program)) return 'ok'
  if (!existsSync(program)) return 'stale'
  const isOwnProgram = basename(program) === SERVICE_PROGRAM
  return isOwnProgram && !ownServerEntry().args.every((argument) => args.includes(argument)) ? 'stale' : 'ok'
}
