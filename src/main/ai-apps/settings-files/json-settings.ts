// Writes Ombrel's entry into the JSON settings of another application, and takes it out. Only the entry itself changes.

import { isDeepStrictEqual } from 'node:util'
import { getNodeValue, type Node, type ParseError, parseTree } from 'jsonc-parser'
import { isRecord } from '../../../shared/untrusted.ts'
import { OWN_SERVER, ownServerEntry } from '../../service/supervision/service-binary.ts'
import { addMember, removeMember, replaceValue } from './json-member.ts'
import { SettingsRefused } from './rewrite-file.ts'
import { lineEndOf } from './white-space.ts'

/** Each change is made on a newly read text. More are never needed, but a file may name the entry several times. */
const MOST_CHANGES = 8

/** Returns the text with Ombrel's entry in the table of this name. What else an entry holds there stays. */
export function addJsonEntry(current: string, table: string): string {
  const entry = { ...ownServerEntry(), env: {} }
  if (!current.trim() || /^\s*\{\s*\}\s*$/.test(current)) {
    const text = JSON.stringify({ [table]: { [OWN_SERVER]: entry } }, null, 2)
    return `${text}\n`.replaceAll('\n', lineEndOf(current))
  }
  return untilUnchanged(current, (text) => {
    const { root, member, servers } = readServers(text, table)
    if (!member) return addMember(text, root, { name: table, value: { [OWN_SERVER]: entry } })
    if (!servers) return replaceValue(text, member, { [OWN_SERVER]: entry })
    const own = memberOf(servers, OWN_SERVER)
    return own ? correctEntry(text, own, entry) : addMember(text, servers, { name: OWN_SERVER, value: entry })
  })
}

/** Corrects the first field that is wrong. */
function correctEntry(text: string, own: Node, entry: Record<string, unknown>): string {
  const fields = valueIn(own)
  const known = getNodeValue(fields)
  if (!startsProgram(known)) return replaceValue(text, own, entry)
  const name = Object.keys(entry).find((field) => !holds(known[field], field, entry[field]))
  if (!name) return text
  const field = memberOf(fields, name)
  const value = entry[name]
  return field ? replaceValue(text, field, value) : addMember(text, fields, { name, value })
}

/** Returns the text without Ombrel's entry. The table stays, even if it is empty then. */
export function removeJsonEntry(current: string, table: string): string {
  if (!current.trim()) return current
  return untilUnchanged(current, (text) => {
    const { servers } = readServers(text, table)
    const own = servers && memberOf(servers, OWN_SERVER)
    if (!own) return text
    const without = removeMember(text, servers, own)
    return servers.children!.length > 1 ? without : closeEmptyTable(without, table)
  })
}

/** The entry may have had lines of its own between the braces. */
function closeEmptyTable(text: string, table: string): string {
  const { offset, length } = readServers(text, table).servers!
  const isEmpty = !text.slice(offset + 1, offset + length - 1).trim()
  return isEmpty ? `${text.slice(0, offset)}{}${text.slice(offset + length)}` : text
}

/** Returns the text without the table, unless something is in it. */
export function removeEmptyTable(text: string, table: string): string {
  const { root, member, servers } = readServers(text, table)
  const isEmpty = member && servers && text.slice(servers.offset, servers.offset + servers.length) === '{}'
  return isEmpty ? removeMember(text, root, member) : text
}

function untilUnchanged(current: string, change: (text: string) => string): string {
  let text = current
  for (let changes = 0; changes < MOST_CHANGES; changes++) {
    const next = change(text)
    if (next === text) return text
    text = next
  }
  throw new SettingsRefused('shape', 'the edit did not apply cleanly')
}

/** `servers` is the value of the member, unless that is null. */
function readServers(text: string, table: string): { root: Node; member?: Node; servers?: Node } {
  const root = readJsonObject(text)
  const member = memberOf(root, table)
  if (!member) return { root }
  const servers = valueIn(member)
  if (servers.type === 'null') return { root, member }
  if (servers.type !== 'object') throw new SettingsRefused('shape', `${table} is not an object`)
  return { root, member, servers }
}

/** Reads an object that may have comments and trailing commas. */
export function readJsonObject(text: string): Node {
  const errors: ParseError[] = []
  const root = parseTree(text, errors, { allowTrailingComma: true })
  if (errors[0]) {
    const count = `${errors.length} parse error${errors.length > 1 ? 's' : ''}`
    throw new SettingsRefused('syntax', `not valid JSON (${count}, first at offset ${errors[0].offset})`)
  }
  if (root?.type !== 'object') throw new SettingsRefused('shape', 'the config root is not a JSON object')
  return root
}

/** Returns the last member of this name, since that is the one that counts. */
export function memberOf(object: Node, name: string): Node | undefined {
  return object.children?.findLast(({ children }) => children?.[0]?.value === name)
}

export const valueIn = (member: Node) => member.children![1]!

function startsProgram(entry: unknown): entry is Record<string, unknown> {
  if (!isRecord(entry) || !('command' in entry)) return false
  const isRemote = ['url', 'httpUrl', 'serverUrl'].some((name) => name in entry)
  return !isRemote && [entry.type, entry.transport].every((kind) => kind === undefined || kind === 'stdio')
}

/** The user may have added variables, which stay. */
function holds(known: unknown, name: string, wanted: unknown): boolean {
  return name === 'env' ? isRecord(known) : isDeepStrictEqual(known, wanted)
}
