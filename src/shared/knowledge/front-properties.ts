// Reads the properties of a page's front matter, in all the forms of YAML that programs write, and finds their places in the
// text, so that one can be changed while the others stay as they are. An ordinary YAML library would refuse the many pages that
// have a line which isn't YAML.

import { endOfLine } from '../text.ts'

export interface Property {
  key: string
  /** The value as it is written after the colon. It may have several lines. */
  value: string
  /** Where the key and the value begin, and where the value ends. */
  start: number
  valueStart: number
  end: number
}

/** Finds keys, which always stand at the beginning of a line. */
const KEY = /(?<![^\n])(?:"([^"\n]*)"|'([^'\n]*)'|([\p{L}\p{N}_][^:\n]*)):/gu

/** All properties, or only those with the key `wanted`, which is compared without regard to capitals. */
export function propertiesIn(front: string, wanted?: string): Property[] {
  const keys = [...front.matchAll(KEY)]
  return keys.flatMap((found, place) => {
    const key = (found[1] ?? found[2] ?? found[3]!).trim()
    if (wanted !== undefined && key.toLowerCase() !== wanted.toLowerCase()) return []
    const valueStart = found.index + found[0].length
    const reach = front.slice(valueStart, keys[place + 1]?.index)
    const value = reach.slice(0, endOfValue(reach))
    return { key, value, start: found.index, valueStart, end: valueStart + value.length }
  })
}

/**
 * Where the value ends that begins `reach`, the text up to the next key. Comments, empty lines and lines that aren't YAML below a
 * value don't belong to it.
 */
function endOfValue(reach: string): number {
  const opening = reach.search(/\S/)
  const closed =
    reach[opening] === '[' ? itemsInBrackets(reach, opening)?.end : closingQuote(reach, opening) + 1
  if (closed && /^(?:[ \t]*(?:\r?\n|$)|[ \t]+#)/.test(reach.slice(closed))) return closed
  let end = endOfLine(reach, 0)
  for (let start = end + 1; start < reach.length; ) {
    const stop = endOfLine(reach, start)
    const line = reach.slice(start, stop)
    if (/^(?:[ \t]+\S|-(?:\s|$)|[\]}])/.test(line)) end = stop
    else if (/^[^\s#]/.test(line)) break
    start = stop + 1
  }
  const value = reach.slice(0, end).replace(/\r$/, '')
  // A comment has a space on both sides of its "#": "Issue #5" contains none.
  const comment = value.includes('\n') ? -1 : value.search(/[ \t]#[ \t]/)
  const text = comment < 0 ? '' : value.slice(0, comment).trimEnd()
  return text.length || value.length
}

/** The place of the closing quote for the quote at `at`; -1 if there is none. */
function closingQuote(text: string, at: number): number {
  const quote = text[at]
  if (quote !== '"' && quote !== "'") return -1
  for (let end = text.indexOf(quote, at + 1); end >= 0; end = text.indexOf(quote, end + 1)) {
    if (quote === "'" && text[end + 1] === quote) end++
    else if (quote === "'" || !isEscaped(text, end)) return end
  }
  return -1
}

function isEscaped(text: string, at: number): boolean {
  let before = at
  while (text[before - 1] === '\\') before--
  return (at - before) % 2 === 1
}

/** The text that a value stands for, in one line. */
export function textOf(value: string): string {
  const below = itemsBelow(value)
  if (below.length > 0) return below.map(({ text }) => text).join(', ')
  return textBelowSign(value) ?? unquoteYaml(inOneLine(value)).trim()
}

/** The text on the lines below a sign such as ">-"; null if the value doesn't begin with such a sign. */
function textBelowSign(value: string): string | null {
  const [opening] = /^\s*[|>][+\-\d]*[ \t]*(?:(?<=\s)#.*)?\r?\n/.exec(value) ?? []
  return opening === undefined ? null : inOneLine(value.slice(opening.length)).trim().normalize('NFC')
}

const inOneLine = (text: string) => text.replace(/(?<!\s)\s*\n\s*/g, ' ')

/** The text of a value, which may be in quotes. Letters that are stored as two characters, as Macs do with "é", become one. */
function unquoteYaml(raw: string): string {
  const value = raw.trim().normalize('NFC')
  if (/^'.*'$/s.test(value)) return value.slice(1, -1).replaceAll("''", "'")
  if (!/^".*"$/s.test(value)) return value
  try {
    return JSON.parse(value)
  } catch {
    return value.slice(1, -1)
  }
}

interface Item {
  /** The text of the item; empty if there is only a comment. */
  text: string
  /** The item as it is written, and what stands between it and the item before. */
  written: string
  gap: string
}

interface List {
  /** What stands before the first item; `tail` is what stands after the last. */
  lead: string
  items: Item[]
  tail: string
  /** What a new item has to begin with; `gap` is what separates it from the item before. */
  mark: string
  gap: string
}

export function isWrittenAsList({ value }: Property): boolean {
  return /^\s*\[/.test(value) || itemsBelow(value).length > 0
}

const COMMAS = /[,，、]/

/** The items of a property whose value is a list, or a text with commas; null for any other value. */
export function listOf({ key, value }: Property): List | null {
  const opening = value.search(/\S/)
  const inBrackets = value[opening] === '[' ? itemsInBrackets(value, opening) : null
  if (inBrackets?.end === value.length) {
    const { items, end, last } = inBrackets
    const gap = items.length > 1 ? items.at(-1)!.gap : ', '
    return {
      lead: value.slice(0, opening + 1) + (items[0]?.gap ?? ''),
      items,
      tail: value.slice(last, end),
      mark: '',
      gap: gap.includes('#') ? ', ' : gap,
    }
  }
  const items = itemsBelow(value)
  if (items.length > 0) {
    const [, dash = '', space] = /^(\s*-)([ \t]*)/.exec(items[0]!.written) ?? []
    return { lead: items[0]!.gap, items, tail: '', mark: dash + (space || ' '), gap: '\n' }
  }
  // In a list without a closing bracket, "#a" is a tag and no comment.
  const comment = (value[opening] !== '[' && /(?<!\S)#.*/s.exec(value)?.[0]) || ''
  const written = value.slice(0, value.length - comment.length)
  const isOther = /^\s*[{&*!]/.test(written) || /^\s*\n[ \t]+[^\s#][^\n]*:(?=\s|$)/.test(written)
  if (isOther) return null
  // A list without a closing bracket is read too.
  const text = textOf(written).replace(/^\[|\]$/g, '')
  // Tags can be separated by spaces, but names can contain them.
  const parts = text.split(COMMAS.test(text) || key.toLowerCase() !== 'tags' ? COMMAS : /\s/)
  const named = parts.map((part) => part.trim()).filter((part) => part && !['null', '~'].includes(part))
  return {
    lead: ' [',
    items: named.map((name) => ({ text: name, written: asItem(name), gap: ', ' })),
    tail: comment ? `] ${comment}` : ']',
    mark: '',
    gap: ', ',
  }
}

/** The items of a list in brackets, which may have several lines; null if there is no closing bracket. */
function itemsInBrackets(text: string, opening: number): { items: Item[]; last: number; end: number } | null {
  const items: Item[] = []
  let depth = 0
  let start = -1
  let end = opening + 1
  let last = end
  const take = () => {
    if (start < 0) return
    const written = text.slice(start, end)
    items.push({ text: itemText(written), written, gap: text.slice(last, start) })
    last = end
    start = -1
  }
  for (let at = opening + 1; at < text.length; at++) {
    const character = text[at]!
    if (/\s/.test(character)) continue
    if (character === '#' && /\s/.test(text[at - 1]!)) {
      at = endOfLine(text, at)
      continue
    }
    if (depth === 0 && (character === ',' || character === ']')) {
      take()
      if (character === ']') return { items, last, end: at + 1 }
      continue
    }
    if (start < 0) {
      start = at
      const closing = closingQuote(text, at)
      // What looks like a quote may also be an apostrophe at the beginning of a name.
      if (closing > 0 && /^\s*[,\]#]/.test(text.slice(closing + 1))) at = closing
    }
    if ('[{'.includes(text[at]!)) depth++
    else if (depth > 0 && ']}'.includes(text[at]!)) depth--
    end = at + 1
  }
  return null
}

/** The items of a list that has each item on a line of its own below the key; empty if the value is anything else. */
function itemsBelow(value: string): Item[] {
  const first = endOfLine(value, 0)
  if (!/^\s*(?:#|$)/.test(value.slice(0, first))) return []
  const places: { start: number; end: number }[] = []
  let indentation: string | null = null
  for (let start = first + 1; start < value.length; start = endOfLine(value, start) + 1) {
    const line = value.slice(start, endOfLine(value, start)).replace(/\r$/, '')
    const [, indent] = /^([ \t]*)-(?:[ \t]|$)/.exec(line) ?? []
    if (indent !== undefined) indentation ??= indent
    if (indent !== undefined && indent === indentation) places.push({ start, end: start + line.length })
    else if (/^[ \t]*[^\s#]/.test(line)) {
      // An indented line continues the item above.
      if (places.length === 0 || !/^[ \t]/.test(line)) return []
      places.at(-1)!.end = start + line.length
    }
  }
  return places.map(({ start, end }, place) => {
    const written = value.slice(start, end)
    const gap = value.slice(places[place - 1]?.end ?? 0, start)
    return { text: itemText(written.trimStart().slice(1)), written, gap }
  })
}

function itemText(written: string): string {
  const below = textBelowSign(written)
  if (below !== null) return below
  const opening = written.search(/\S/)
  const closing = closingQuote(written, opening)
  const comment = written.search(/\s#/)
  const isQuoted = closing > 0 && /^\s*(?:#|$)/.test(written.slice(closing + 1))
  const end = isQuoted ? closing + 1 : comment < 0 ? written.length : comment
  return unquoteYaml(inOneLine(written.slice(0, end)))
}

/** Writes a text so that YAML reads exactly this text, with quotes if necessary. */
export function asItem(text: string): string {
  const isPlain = /^[\p{L}\p{N}][\p{L}\p{M}\p{N} ./'’&_-]*$/u.test(text)
  const meansMore = /^(?:true|false|null|yes|no|on|off|[\d./-]+)$/i.test(text)
  return isPlain && !meansMore ? text : JSON.stringify(text)
}
