// Ombrel's entry in the settings of another application, which tells it how to start Ombrel's own tool server.

import { existsSync } from 'node:fs'
import { basename, isAbsolute } from 'node:path'
import { parse } from 'jsonc-parser'
import { onlyText, parsedJson, record, texts } from '../../shared/untrusted.ts'
import { readText } from '../foundation/read-text.ts'
import { OWN_SERVER, ownServerEntry } from '../service/supervision/service-binary.ts'
import { fromHome } from './home-paths.ts'
import { addJsonEntry, hasJsonTable, removeEmptyTable, removeJsonEntry } from './json-settings.ts'
import { readTomlEntry } from './own-toml-lines.ts'
import { backupOf, type EditResult, readStrictly, rewriteFile } from './rewrite-file.ts'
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

/** Adds the entry, or corrects it. Creates the file if there is none. */
export function addOwnEntry(path: string, flavor: Flavor): EditResult {
  return rewriteFile(path, (current) => withEntry(current ?? '', flavor), { backup: true })
}

export function removeOwnEntry(path: string, flavor: Flavor): EditResult {
  const remove = (current: string) => {
    const before = textBefore(path, flavor)
    if (before === null) return withoutEntry(current, flavor)
    // Without other changes since then, this also brings back what the entry alone doesn't tell, such as empty lines.
    if (withEntry(before, flavor) === current) return before
    const without = withoutEntry(current, flavor)
    if (flavor === 'toml' || hasJsonTable(before, JSON_TABLES[flavor])) return without
    return without === current ? current : removeEmptyTable(without, JSON_TABLES[flavor])
  }
  return rewriteFile(path, (current) => current && remove(current), { backup: true })
}

/** Returns the text that the file had before Ombrel first changed it; null if that is unknown, or had an entry already. */
function textBefore(path: string, flavor: Flavor): string | null {
  try {
    const before = readStrictly(backupOf(path))?.replace(/^\ufeff/, '')
    if (before === undefined || withoutEntry(before, flavor) !== before) return null
    // Throws if this can't be the text that Ombrel has changed.
    withEntry(before, flavor)
    return before
  } catch {
    return null
  }
}

interface OwnEntry {
  isPresent: boolean
  command?: string
  args?: string[]
}

export function readOwnEntry(path: string, flavor: Flavor): OwnEntry {
  const text = readText(path)
  if (flavor === 'toml') return readTomlEntry(text)
  const entry = record(record(readLeniently(text))[JSON_TABLES[flavor]])[OWN_SERVER]
  const { command, args } = record(entry)
  // Zed once kept the path and the arguments inside the command.
  const nested = record(command)
  return {
    isPresent: entry !== undefined && entry !== null,
    command: onlyText(command) ?? onlyText(nested.path),
    args: [args, nested.args].filter(Array.isArray).map(texts)[0],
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

export function ownEntryState(path: string, flavor: Flavor): EntryState {
  const { isPresent, command, args = [] } = readOwnEntry(path, flavor)
  if (!isPresent) return 'none'
  if (!command) return 'stale'
  const program = fromHome(command)
  // The application looks for a program without a path by itself.
  if (!isAbsolute(program)) return 'ok'
  if (!existsSync(program)) return 'stale'
  const isOwnProgram = basename(program) === 'ombrel-daemon'
  return isOwnProgram && !ownServerEntry().args.every((argument) => args.includes(argument)) ? 'stale' : 'ok'
}
