// Finds the lines of a TOML settings file that belong to Ombrel's entry, in each of the ways in which TOML can write one.

import { OWN_SERVER } from '../../service/supervision/service-binary.ts'
import { leadingString, readTomlLines, splitTomlValue, type TomlLine } from './toml-lines.ts'

export const TOML_TABLE = 'mcp_servers'

/** Whole lines, from one up to another that is not included. */
export interface LineRange {
  from: number
  to: number
}

export interface OwnTomlLines {
  lines: TomlLine[]
  isUnclosed: boolean
  /** `[mcp_servers.ombrel]` with its keys. Comments and empty lines after the last key aren't included. */
  sections: (LineRange & { isArray: boolean })[]
  /** `[mcp_servers.ombrel.env]` and the like. */
  subTables: LineRange[]
  /** Keys that define the entry outside of its section. `rest` holds the names after that of the entry. */
  keys: (LineRange & { rest: string[] })[]
  /** The whole table of servers, written as one value in braces. */
  inlineTable: LineRange | null
}

export function findOwnTomlLines(text: string): OwnTomlLines {
  const { lines, isUnclosed } = readTomlLines(text)
  const own: OwnTomlLines = { lines, isUnclosed, sections: [], subTables: [], keys: [], inlineTable: null }
  let table: string[] = []
  let open: LineRange | null = null
  for (const [from, { header, key }] of lines.entries()) {
    if (header) {
      table = header.path
      open = isOwn(table) ? { from, to: from + 1 } : null
      if (open && table.length === 2) own.sections.push(Object.assign(open, { isArray: header.isArray }))
      else if (open) own.subTables.push(open)
    }
    if (!key) continue
    const to = endOfValue(lines, from)
    if (open) open.to = to
    else if (table.length === 0 || isServersTable(table)) {
      const path = [...table, ...key.path]
      if (isServersTable(path)) own.inlineTable = { from, to }
      else if (isOwn(path)) own.keys.push({ from, to, rest: path.slice(2) })
    }
  }
  return own
}

const isServersTable = (path: string[]) => path.length === 1 && path[0] === TOML_TABLE
const isOwn = (path: string[]) => path[0] === TOML_TABLE && path[1] === OWN_SERVER

function endOfValue(lines: TomlLine[], from: number): number {
  let to = from + 1
  while (to < lines.length && !lines[to]!.isTop) to++
  return to
}

/** Returns the lines of a key that stands in a section itself, not in one of its sub-tables. */
export function keyIn(lines: TomlLine[], section: LineRange, name: string): LineRange | null {
  for (let from = section.from + 1; from < section.to; from++) {
    const path = lines[from]!.key?.path
    if (path?.length === 1 && path[0] === name) return { from, to: endOfValue(lines, from) }
  }
  return null
}

export function valueText(lines: TomlLine[], { from, to }: LineRange): string {
  const [first, ...others] = lines.slice(from, to)
  return [first!.raw.slice(first!.key!.valueAt), ...others.map(({ raw }) => raw)].join('\n')
}

const OWN_NAME = new RegExp(`(?:^|[{,\\s])["']?${OWN_SERVER}["']?\\s*[=.]`)

/** Returns what follows the name of Ombrel's entry in a table that is written in braces; null without one. */
export function ownPartOf({ lines, inlineTable }: OwnTomlLines): string | null {
  if (!inlineTable) return null
  const value = valueText(lines, inlineTable)
  const found = OWN_NAME.exec(value)
  return found && value.slice(found.index + found[0].length)
}

/** Returns what the entry says, in whichever way it is written. */
export function readTomlEntry(text: string) {
  const own = findOwnTomlLines(text)
  const { lines, sections, subTables, keys } = own
  const inline = ownPartOf(own)
  const inSection = (name: string) =>
    sections.flatMap((section) => keyIn(lines, section, name) ?? []).map((range) => valueText(lines, range))
  const inKeys = (name: string) =>
    keys.flatMap((key) => {
      const value = valueText(lines, key)
      if (key.rest.length === 0) return inlineValue(value, name) ?? []
      return key.rest.length === 1 && key.rest[0] === name ? [value] : []
    })
  const valuesOf = (name: string) => [
    ...inSection(name),
    ...inKeys(name),
    ...((inline !== null && inlineValue(inline, name)) || []),
  ]
  const textOf = (name: string) =>
    valuesOf(name)
      .map(leadingString)
      .find((text) => text !== undefined)
  const [args] = valuesOf('args')
  return {
    isPresent: sections.length + subTables.length + keys.length > 0 || inline !== null,
    command: textOf('command'),
    args: args === undefined ? undefined : splitTomlValue(args).strings,
    url: textOf('url'),
  }
}

/** Returns the value of a name in a table in braces, up to the end of its list if it is one. */
function inlineValue(table: string, name: string): [string] | null {
  const found = new RegExp(`(?:^|[{,\\s])${name}\\s*=\\s*`).exec(table)
  if (!found) return null
  const value = table.slice(found.index + found[0].length)
  return [value[0] === '[' ? value.slice(0, value.indexOf(']') + 1 || undefined) : value]
}
