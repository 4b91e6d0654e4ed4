// Adds, replaces and removes one member of an object, or one item of a list, in a JSON text, in the style of the text around it.
// Everything else keeps its bytes, comments and commas included.

import type { Node } from 'jsonc-parser'
import { isBlank, lineEndOf, skipBlanks } from './white-space.ts'

/** A piece of the text to replace. */
interface Cut {
  from: number
  to: number
  text?: string
}

/** Without a name, it is an item of a list. */
interface Member {
  name?: string
  value: unknown
}

/** Adds a member as the last of its object or list. */
export function addMember(text: string, parent: Node, member: Member): string {
  const last = parent.children!.at(-1)
  return last ? addAfter(text, last, member) : addFirst(text, parent, member)
}

function addAfter(text: string, last: Node, member: Member): string {
  const end = endOf(last)
  const comma = commaAfter(text, end)
  const lead = text.slice(startOfLine(text, last.offset), last.offset)
  const lineBreak = quietLineEnd(text, comma === null ? end : comma + 1)
  if (!isBlank(lead) || lineBreak === null) {
    return comma === null
      ? changed(text, { from: end, to: end, text: `, ${compact(member)}` })
      : changed(text, { from: comma + 1, to: comma + 1, text: ` ${compact(member)},` })
  }
  const line = lineEndOf(text) + lead + pretty(text, lead, member)
  return comma === null
    ? changed(text, { from: end, to: end, text: ',' }, { from: lineBreak, to: lineBreak, text: line })
    : changed(text, { from: lineBreak, to: lineBreak, text: `${line},` })
}

function addFirst(text: string, parent: Node, member: Member): string {
  const open = parent.offset + 1
  const close = endOf(parent) - 1
  const isEmpty = !text.slice(open, close).trim()
  if (!text.includes('\n')) {
    const written = compact(member)
    return changed(text, { from: open, to: isEmpty ? close : open, text: isEmpty ? written : `${written} ` })
  }
  const base = indentAt(text, parent.offset)
  const lead = base + indentUnit(text)
  const lineEnd = lineEndOf(text)
  const line = lineEnd + lead + pretty(text, lead, member)
  return changed(text, {
    from: open,
    to: isEmpty ? close : open,
    text: isEmpty ? line + lineEnd + base : line,
  })
}

export function replaceValue(text: string, member: Node, value: unknown): string {
  const old = member.children![1]!
  const lead = text.slice(startOfLine(text, member.offset), member.offset)
  const written = isBlank(lead) ? prettyValue(text, lead, value) : JSON.stringify(value)
  return changed(text, { from: old.offset, to: endOf(old), text: written })
}

/** Removes a member together with its comma and, if nothing else stands there, its lines. */
export function removeMember(text: string, parent: Node, member: Node): string {
  const start = member.offset
  const end = endOf(member)
  const comma = commaAfter(text, end)
  if (comma !== null && text.slice(end, comma).trim()) {
    // A comment stands between the member and its comma. It stays where it is.
    return changed(text, { from: start, to: end }, { from: comma, to: comma + 1 })
  }
  const whole = { from: start, to: comma === null ? end : comma + 1 }
  const place = wholeLines(text, whole)
  const previous = parent.children![parent.children!.indexOf(member) - 1]
  const commaBefore = comma === null && previous ? commaAfter(text, endOf(previous)) : null
  return commaBefore === null
    ? changed(text, place)
    : changed(text, { from: commaBefore, to: commaBefore + 1 }, place)
}

function wholeLines(text: string, { from, to }: Cut): Cut {
  const lineStart = startOfLine(text, from)
  const after = skipBlanks(text, to)
  if (!isBlank(text.slice(lineStart, from))) {
    let start = from
    while (text[start - 1] === ' ' || text[start - 1] === '\t') start--
    return { from: start, to }
  }
  const lineBreak = text.startsWith('\r\n', after) ? after + 1 : after
  return text[lineBreak] === '\n' ? { from: lineStart, to: lineBreak + 1 } : { from, to: after }
}

const endOf = ({ offset, length }: Node) => offset + length
const startOfLine = (text: string, at: number) => text.lastIndexOf('\n', at - 1) + 1

function changed(text: string, ...cuts: Cut[]): string {
  let result = ''
  let done = 0
  for (const cut of cuts) {
    result += text.slice(done, cut.from) + (cut.text ?? '')
    done = cut.to
  }
  return result + text.slice(done)
}

function indentAt(text: string, at: number): string {
  const start = startOfLine(text, at)
  return text.slice(start, skipBlanks(text, start))
}

const MOST_SPACES = 8

/** Returns the indentation of the first line that has one: a tab, or some spaces. */
function indentUnit(text: string): string {
  const indent = /^[ \t]+(?=[^ \t\r\n])/m.exec(text)?.[0] ?? '  '
  return indent[0] === '\t' ? '\t' : ' '.repeat(Math.min(indent.length, MOST_SPACES))
}

function compact({ name, value }: Member): string {
  return (name === undefined ? '' : `${JSON.stringify(name)}:`) + JSON.stringify(value)
}

function pretty(text: string, lead: string, { name, value }: Member): string {
  return (name === undefined ? '' : `${JSON.stringify(name)}: `) + prettyValue(text, lead, value)
}

/** Writes a value over several lines, the second and all others indented by `lead`. */
function prettyValue(text: string, lead: string, value: unknown): string {
  return JSON.stringify(value, null, indentUnit(text)).replaceAll('\n', lineEndOf(text) + lead)
}

/** Returns the position of the next comma, if only white space and comments come before it. */
function commaAfter(text: string, from: number): number | null {
  let at = from
  for (let next = skipOne(text, at); next > at; next = skipOne(text, at)) at = next
  return text[at] === ',' ? at : null
}

/** Returns where the line ends, if only white space and comments come before. */
function quietLineEnd(text: string, from: number): number | null {
  let at = skipBlanks(text, from)
  while (!isLineEnd(text, at)) {
    if (!text.startsWith('//', at) && !text.startsWith('/*', at)) return null
    at = skipBlanks(text, skipOne(text, at))
  }
  return at
}

const isLineEnd = (text: string, at: number) => text[at] === '\n' || text.startsWith('\r\n', at)

/** Skips white space or one comment. A comment that begins with "//" ends before its line break. */
function skipOne(text: string, from: number): number {
  if (text.startsWith('//', from)) {
    let at = from
    while (at < text.length && text[at] !== '\r' && text[at] !== '\n') at++
    return at
  }
  if (text.startsWith('/*', from)) {
    const end = text.indexOf('*/', from + 2)
    return end < 0 ? text.length : end + 2
  }
  let at = from
  while (at < text.length && /\s/.test(text[at]!)) at++
  return at
}
