// Writes Ombrel's entry into the TOML settings of another application, and takes it out. Only the lines of the entry change.

import { OWN_SERVER, ownServerEntry } from '../../service/supervision/service-binary.ts'
import {
  findOwnTomlLines,
  keyIn,
  type LineRange,
  type OwnTomlLines,
  ownPartOf,
  TOML_TABLE,
  valueText,
} from './own-toml-lines.ts'
import { SettingsRefused } from './rewrite-file.ts'
import { leadingString, splitTomlValue, type TomlLine } from './toml-lines.ts'
import { isBlank, lineEndOf, skipBlanks } from './white-space.ts'

/** Lines to put in the place of others. An empty range stands for the place before its line. */
interface Change extends LineRange {
  lines: string[]
}

const UNCLOSED = 'not valid TOML (a string, array or inline table is never closed)'

/** Returns the text without Ombrel's entry. */
export function removeTomlEntry(text: string): string {
  const own = findOwnTomlLines(text)
  if (own.isUnclosed) {
    if (!text.includes(OWN_SERVER)) return text
    throw new SettingsRefused('syntax', UNCLOSED)
  }
  if (ownPartOf(own) !== null) {
    throw new SettingsRefused('shape', 'the Ombrel entry sits inside one inline mcp_servers table')
  }
  const tables = [...own.sections, ...own.subTables].map((range) => withBlankLines(own.lines, range))
  const changed = applyChanges(own.lines, [...own.keys, ...tables].map(remove))
  return tables.some(({ to }) => to === own.lines.length) ? withPlainEnd(changed) : changed
}

/** Returns the text with Ombrel's entry. An entry that starts something else is put right where it stands. */
export function addTomlEntry(current: string): string {
  const lineEnd = lineEndOf(current)
  const text = !current || current.endsWith('\n') ? current : `${current}${lineEnd}`
  const own = findOwnTomlLines(text)
  if (own.isUnclosed) throw new SettingsRefused('syntax', UNCLOSED)
  if (own.inlineTable) {
    const message = 'mcp_servers is written as one inline table, which a section cannot be added to'
    throw new SettingsRefused('shape', message)
  }
  const [section, ...others] = own.sections
  // Codex refuses all of its settings if one server has both an address and a command.
  const isRemote = own.sections.some((range) => keyIn(own.lines, range, 'url'))
  if (section && others.length === 0 && !section.isArray && !isRemote) {
    const changes = [...own.keys.map(remove), ...mendSection(own, section, lineEnd)]
    return changes.length > 0 ? applyChanges(own.lines, changes) : current
  }
  const replaced = isRemote ? [...own.sections, ...own.subTables] : own.sections
  const sections = replaced.map((range) => withBlankLines(own.lines, range))
  const kept = withPlainEnd(applyChanges(own.lines, [...own.keys, ...sections].map(remove)))
  const added = [`[${TOML_TABLE}.${OWN_SERVER}]`, commandLine(), argsLine()].map((line) => line + lineEnd)
  return (kept && kept + lineEnd) + added.join('')
}

/** Returns the text without empty lines at its end. What is left ends with a line feed. */
function withPlainEnd(text: string): string {
  const lines = text.split('\n')
  while (lines.length > 0 && isBlank(lines.at(-1)!)) lines.pop()
  return lines.map((line) => `${line}\n`).join('')
}

const remove = ({ from, to }: LineRange): Change => ({ from, to, lines: [] })

function commandLine(): string {
  const path = ownServerEntry().command.replace(/["\\]/g, '\\$&')
  return `command = "${path}"`
}

const argsLine = () => `args = [${ownServerEntry().args.map((argument) => `"${argument}"`)}]`

/** Replaces command and arguments where they are wrong, and adds them where they are missing. */
function mendSection({ lines }: OwnTomlLines, section: LineRange, lineEnd: string): Change[] {
  const command = keyIn(lines, section, 'command')
  const args = keyIn(lines, section, 'args')
  const indent = indentOf(lines[(command ?? args ?? section).from]!)
  const ended = (line: string, indentation: string) => indentation + line + (lineEnd === '\r\n' ? '\r' : '')
  const replace = (range: LineRange, line: string): Change => ({
    ...range,
    lines: [ended(line, indentOf(lines[range.from]!))],
  })
  const changes: Change[] = []
  const missing: string[] = []
  if (!command) missing.push(ended(commandLine(), indent))
  else if (!isOwnCommand(lines, command)) changes.push(replace(command, commandLine()))
  if (!args) missing.push(ended(argsLine(), indent))
  else if (!isOwnArgs(valueText(lines, args))) changes.push(replace(args, argsLine()))
  const place = command?.to ?? section.from + 1
  if (missing.length > 0) changes.push({ from: place, to: place, lines: missing })
  return changes
}

const indentOf = ({ raw }: TomlLine) => raw.slice(0, skipBlanks(raw, 0))

function isOwnCommand(lines: TomlLine[], command: LineRange): boolean {
  const isOneLine = command.to === command.from + 1
  return isOneLine && leadingString(valueText(lines, command)) === ownServerEntry().command
}

function isOwnArgs(value: string): boolean {
  const { strings, rest } = splitTomlValue(value)
  return String(strings) === String(ownServerEntry().args) && /^\s*\[[\s,]*\]\s*$/.test(rest)
}

function withBlankLines(lines: TomlLine[], { from, to }: LineRange): LineRange {
  let end = to
  while (end < lines.length && isBlank(lines[end]!.raw)) end++
  return { from, to: end }
}

/** Changes the lines from the bottom up, so that the numbers of the others stay right. */
function applyChanges(lines: TomlLine[], changes: Change[]): string {
  const raw = lines.map((line) => line.raw)
  const upwards = changes.toSorted((a, b) => b.from - a.from || b.to - a.to)
  for (const { from, to, lines: replacement } of upwards) raw.splice(from, to - from, ...replacement)
  const text = raw.join('\n')
  // The last line may have gone, which had no line feed after it.
  return text.endsWith('\r') ? `${text}\n` : text
}
