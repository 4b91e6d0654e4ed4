import { lstatSync, rmSync } from 'node:fs'
import { stripComments } from 'jsonc-parser'
import { OWN_SERVER } from '../../service/supervision/service-binary.ts'
import { readJsonObject } from './json-settings.ts'
import { type Flavor, JSON_TABLES, removeOwnEntry } from './own-entry.ts'
import { type EditResult, readStrictly } from './rewrite-file.ts'

/**
 * Takes Ombrel's entry out of a file that the application never reads. Deletes the file if it holds nothing else, since then
 * Ombrel has created it.
 */
export function retireFile(path: string, flavor: Flavor): EditResult {
  if (flavor === 'toml' || !holdsOnlyOwnEntry(path, JSON_TABLES[flavor])) return removeOwnEntry(path, flavor)
  rmSync(path, { force: true })
  return { ok: true, path, changed: true, deleted: true }
}

function holdsOnlyOwnEntry(path: string, table: string): boolean {
  try {
    const file = lstatSync(path)
    if (!file.isFile() || file.nlink > 1) return false
    const text = readStrictly(path)!.replace(/^\ufeff/, '')
    const { children: members = [] } = readJsonObject(text)
    const [name, servers] = members[0]?.children ?? []
    const entries = servers?.children ?? []
    return (
      members.length === 1 &&
      name!.value === table &&
      servers!.type === 'object' &&
      entries.every((entry) => entry.children![0]!.value === OWN_SERVER) &&
      stripComments(text) === text
    )
  } catch {
    return false
  }
}
