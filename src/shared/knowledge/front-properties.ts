// The properties of a page's front matter, in whatever form of YAML a program has written them. Where each of them stands is
// known too, so that one can be changed while all others stay as they are. A whole reader of YAML would refuse the many
// pages on which some line is none.

export interface Property {
  key: string
  /** As it is written, from the colon on: it may have several lines. */
  value: string
  /** Where the key and the value begin, and where the value ends. */
  start: number
  valueStart: number
  end: number
}

/** A key stands at the very left. */
const KEY = /(?<![^\n])(?:"([^"\n]*)"|'([^'\n]*)'|([\p{L}\p{N}_][^:\n]*)):/gu

/** All of them, or those with this key, in whatever case. */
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

/** Comments and empty lines below a value are no part of it, and neither is a line that nobody can place. */
function endOfValue(reach: string): number {
  const opening = reach.search(/\S/)
  const closed =
    reach[opening] === '[' ? itemsInBrackets(reach, opening)?.end : closingQuote(reach, opening) + 1
  if (closed && /^(?:[ \t]*(?:\r?\n|$)|[ \t]+#)/.test(reach.slice(closed))) return closed
  let end = lineEnd(reach, 0)
  for (let start = end + 1; start < reach.length; ) {
    const stop = lineEnd(reach, start)
    const line = reach.slice(start, stop)
    if (/^(?:[ \t]+\S|-(?:\s|$)|[\]}])/.test(line)) end = stop
    else if (/^[^\s#]/.test(line)) break
    start = stop + 1
  }
  const value = reach.slice(0, end).replace(/\r$/, '')
  // "Issue #5" has no comment.
  const comment = value.includes('\n') ? -1 : value.search(/[ \t]#[ \t]/)
  const text = comment < 0 ? '' : value.slice(0, comment).trimEnd()
  return text.length || value.length
}

function lineEnd(text: string, from: number): number {
  const end = text.indexOf('\n', from)
  return end < 0 ? text.length : end
}

/** Where the text ends that begins in quotes here; -1 when it doesn't. */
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

/** Signs such as ">-" open a text that stands on the lines below; null where there is none. */
function textBelowSign(value: string): string | null {
  const [opening] = /^\s*[|>][+\-\d]*[ \t]*(?:(?<=\s)#.*)?\r?\n/.exec(value) ?? []
  return opening === undefined ? null : inOneLine(value.slice(opening.length)).trim().normalize('NFC')
}

const inOneLine = (text: string) => text.replace(/(?<!\s)\s*\n\s*/g, ' ')

/** The text that a value stands for, with or without quotes. Macs write "é" in two characters, which look like one. */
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
  /** Empty when there is only a comment. */
  text: string
  /** As it is written, and what stands between it and the one before. */
  written: string
  gap: string
}

interface List {
  /** What stands before the items and after them. */
  lead: string
  items: Item[]
  tail: string
  /** How a further item begins, and what parts it from the one before. */
  mark: string
  gap: string
}

export function isWrittenAsList({ value }: Property): boolean {
  return /^\s*\[/.test(value) || itemsBelow(value).length > 0
}

const COMMAS = /[,，、]/

/** A property whose value is a list, or a text that names several things; null when it is anything else. */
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
  // In a list that nobody has closed, "#a" is a tag.
  const comment = (value[opening] !== '[' && /(?<!\S)#.*/s.exec(value)?.[0]) || ''
  const written = value.slice(0, value.length - comment.length)
  const isOther = /^\s*[{&*!]/.test(written) || /^\s*\n[ \t]+[^\s#][^\n]*:(?=\s|$)/.test(written)
  if (isOther) return null
  // A list that nobody has closed is one all the same.
  const text = textOf(written).replace(/^\[|\]$/g, '')
  // No tag has a space, but a name may.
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

/** A list in brackets, which may go over several lines; null when they are never closed. */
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
      at = lineEnd(text, at)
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
      // An apostrophe may open a name, too.
      if (closing > 0 && /^\s*[,\]#]/.test(text.slice(closing + 1))) at = closing
    }
    if ('[{'.includes(text[at]!)) depth++
    else if (depth > 0 && ']}'.includes(text[at]!)) depth--
    end = at + 1
  }
  return null
}

/** A list that has a line for each item, below the key; none when there is anything else. */
function itemsBelow(value: string): Item[] {
  const first = lineEnd(value, 0)
  if (!/^\s*(?:#|$)/.test(value.slice(0, first))) return []
  const places: { start: number; end: number }[] = []
  let indentation: string | null = null
  for (let start = first + 1; start < value.length; start = lineEnd(value, start) + 1) {
    const line = value.slice(start, lineEnd(value, start)).replace(/\r$/, '')
    const [, indent] = /^([ \t]*)-(?:[ \t]|$)/.exec(line) ?? []
    if (indent !== undefined) indentation ??= indent
    if (indent !== undefined && indent === indentation) places.push({ start, end: start + line.length })
    else if (/^[ \t]*[^\s#]/.test(line)) {
      // An item may go on below, further to the right.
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

/** What YAML reads as this text and nothing else. */
export function asItem(text: string): string {
  const isPlain = /^[\p{L}\p{N}][\p{L}\p{M}\p{N} ./'’&_-]*$/u.test(text)
  const meansMore = /^(?:true|false|null|yes|no|on|off|[\d./-]+)$/i.test(text)
  return isPlain && !meansMore ? text : JSON.stringify(text)
}
