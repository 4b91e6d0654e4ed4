// Reads a TOML text line by line, so that a few lines can be changed while all others stay as they are. It knows enough of the
// language to tell a header or a key from the same words inside a string, a list or a comment.

import { endOfLine } from '../../../shared/text.ts'
import { skipBlanks } from './white-space.ts'

export interface TomlLine {
  /** The line without its line feed. In a Windows file, it ends with a carriage return. */
  raw: string
  /** Whether the line begins outside of any string, list or inline table of several lines. */
  isTop: boolean
  /** For a line such as `[servers."my server"]`: the names in it, without quotes. */
  header?: { path: string[]; isArray: boolean }
  /** For a line such as `name = "value"`: the names before the "=", and where the value begins. */
  key?: { path: string[]; valueAt: number }
}

/** What is still open at the end of a line. */
interface Open {
  quotes: string | null
  brackets: number
}

/** `isUnclosed` is true when a string, a list or an inline table has no end, so the text isn't valid. */
export function readTomlLines(text: string): { lines: TomlLine[]; isUnclosed: boolean } {
  const open: Open = { quotes: null, brackets: 0 }
  const lines = text.split('\n').map((raw) => readLine(raw, open))
  return { lines, isUnclosed: isOpen(open) }
}

const isOpen = ({ quotes, brackets }: Open) => quotes !== null || brackets > 0

function readLine(raw: string, open: Open): TomlLine {
  const line = raw.replace(/\r$/, '')
  if (isOpen(open)) {
    followValue(line, 0, open)
    return { raw, isTop: false }
  }
  const start = skipBlanks(line, 0)
  if (line[start] === '[') return { raw, isTop: true, header: readHeader(line, start) }
  const names = readKeyPath(line, start)
  if (!names || line[names.end] !== '=') return { raw, isTop: true }
  followValue(line, names.end + 1, open)
  return { raw, isTop: true, key: { path: names.path, valueAt: names.end + 1 } }
}

function readHeader(line: string, start: number): TomlLine['header'] {
  const isArray = line[start + 1] === '['
  const names = readKeyPath(line, start + (isArray ? 2 : 1))
  const closing = isArray ? ']]' : ']'
  if (!names || !line.startsWith(closing, names.end)) return undefined
  const after = skipBlanks(line, names.end + closing.length)
  return after === line.length || line[after] === '#' ? { path: names.path, isArray } : undefined
}

/** Reads names such as `servers . "my server"`. Returns null when there are none. */
function readKeyPath(line: string, from: number): { path: string[]; end: number } | null {
  const path: string[] = []
  for (let at = from; ; at++) {
    at = skipBlanks(line, at)
    const end = isQuote(line[at]) ? endOfString(line, at) : endOfBareKey(line, at)
    if (end === null || end === at) return null
    const name = line.slice(at, end)
    path.push(isQuote(name[0]) ? unquoted(name) : name)
    at = skipBlanks(line, end)
    if (line[at] !== '.') return { path, end: at }
  }
}

function endOfBareKey(line: string, from: number): number {
  let end = from
  while (end < line.length && /[\w-]/.test(line[end]!)) end++
  return end
}

const isQuote = (character: string | undefined) => character === '"' || character === "'"

/** Returns where a string of one line ends; null if it isn't closed. Only double quotes allow for escaped characters. */
function endOfString(text: string, start: number): number | null {
  const quote = text[start]!
  for (let at = start + 1; at < text.length && text[at] !== '\n'; at++) {
    if (text[at] === quote) return at + 1
    if (quote === '"' && text[at] === '\\') at++
  }
  return null
}

/** Follows a value to the end of the line, and records in `open` what goes on in the next one. */
function followValue(line: string, from: number, open: Open): void {
  let at = from
  while (at < line.length) {
    if (open.quotes) at = followLongString(line, at, open)
    else if (line[at] === '#') return
    else if (isQuote(line[at])) at = enterString(line, at, open)
    else {
      if (/[[{]/.test(line[at]!)) open.brackets++
      else if (/[\]}]/.test(line[at]!)) open.brackets = Math.max(0, open.brackets - 1)
      at++
    }
  }
}

function enterString(line: string, at: number, open: Open): number {
  const longQuotes = line[at]!.repeat(3)
  if (!line.startsWith(longQuotes, at)) return endOfString(line, at) ?? line.length
  open.quotes = longQuotes
  return at + 3
}

function followLongString(line: string, at: number, open: Open): number {
  const [quote] = open.quotes!
  if (quote === '"' && line[at] === '\\') return at + 2
  if (!line.startsWith(open.quotes!, at)) return at + 1
  open.quotes = null
  // The string itself may end with one or two quotes.
  let end = at + 3
  while (end < at + 5 && line[end] === quote) end++
  return end
}

/** Divides a value into the strings in it, without quotes, and everything else. Comments are left out. */
export function splitTomlValue(value: string): { strings: string[]; rest: string } {
  const strings: string[] = []
  let rest = ''
  let at = 0
  while (at < value.length) {
    const end = isQuote(value[at]) ? endOfString(value, at) : null
    if (end !== null) {
      strings.push(unquoted(value.slice(at, end)))
      at = end
    } else {
      const isComment = value[at] === '#'
      if (!isComment) rest += value[at]
      // A string without an end takes up the rest of its line, as a comment does.
      at = isComment || isQuote(value[at]) ? endOfLine(value, at) : at + 1
    }
  }
  return { strings, rest }
}

/** Returns the string with which a value begins, without quotes; undefined if it begins with something else. */
export function leadingString(value: string): string | undefined {
  const text = value.trimStart()
  const end = isQuote(text[0]) ? endOfString(text, 0) : null
  return end === null ? undefined : unquoted(text.slice(0, end))
}

const ESCAPES: Record<string, string> = { b: '\b', t: '\t', n: '\n', f: '\f', r: '\r' }

function unquoted(string: string): string {
  const inner = string.slice(1, -1)
  if (string[0] === "'") return inner
  return inner.replace(/\\(?:u([\dA-Fa-f]{4})|U([\dA-Fa-f]{8})|(.))/g, (_, short, long, character) => {
    if (character) return ESCAPES[character] ?? character
    const code = Number.parseInt(short ?? long, 16)
    return code <= 0x10ffff ? String.fromCodePoint(code) : ''
  })
}
