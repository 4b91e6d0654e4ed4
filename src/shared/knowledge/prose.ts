// Finds and changes the prose of a Markdown text: everything except code, headings, links and addresses.

import { escapeRe } from '../text.ts'
import { WORD_CHARACTER } from '../words/word-edges.ts'

/** The beginning of a line, which may be in a quote or a list. */
const LINE_START = '^(?:[ \\t>]|[\\-*+][ \\t]|\\d{1,9}[.\\)][ \\t])*'
/** A code block ends with the line that closes it, or else with the text. */
const CODE_BLOCK = `${LINE_START}(?<fence>\`{3,}|~{3,})(?=[^\`\\n]*$)(?:[^]*?\\n[ \\t>]*\\k<fence>[\`~]*[ \\t\\r]*$|[^]*)`
const CODE_SPAN = '(?<!`)(?<ticks>`+)(?!`)(?:(?!\\n[ \\t\\r]*\\n)[^])*?(?<!`)\\k<ticks>(?!`)'
const CODE = `${CODE_BLOCK}|${CODE_SPAN}`

const NOT_PROSE = [
  CODE,
  // A page is named by its first heading, and the name must stay as it is.
  '^ {0,3}#{1,6}[ \\t].*',
  '\\[\\[[^\\[\\]\\n]+\\]\\]',
  // A link without an end, which is still being written, continues to the end of its line.
  '(?:\\[[^\\[\\]\\n]*)?\\]\\([^\\(\\)\\n]*(?:\\([^\\(\\)\\n]*\\)[^\\(\\)\\n]*)*\\)?',
  '\\[[^\\[\\]\\n]*\\]\\[[^\\[\\]\\n]*\\]',
  '^ {0,3}\\[(?!\\^)[^\\[\\]\\n]+\\]:.*',
  '<!--(?:[^]*?-->|[^]*)',
  '</?[A-Za-z][^<>\\n]*>',
  '://[!-~]*',
].join('|')

type Change = (prose: string) => string

export function changeProse(markdown: string, change: Change): string {
  return changeAllBut(markdown, NOT_PROSE, change)
}

/** Changes everything except code: headings and links too. */
export function changeOutsideCode(markdown: string, change: Change): string {
  return changeAllBut(markdown, CODE, change)
}

function changeAllBut(markdown: string, kept: string, change: Change): string {
  const parts: string[] = []
  let end = 0
  for (const piece of piecesBetween(markdown, kept)) {
    parts.push(markdown.slice(end, piece.start), change(markdown.slice(piece.start, piece.end)))
    end = piece.end
  }
  return parts.join('') + markdown.slice(end)
}

/** Where the first match in the prose begins; -1 if there is none. */
export function findInProse(markdown: string, sought: RegExp): number {
  return findIn(markdown, NOT_PROSE, sought)
}

/** Where the first match outside of code begins, in headings and links too; -1 if there is none. */
export function findOutsideCode(markdown: string, sought: RegExp): number {
  return findIn(markdown, CODE, sought)
}

function findIn(markdown: string, skipped: string, sought: RegExp): number {
  for (const { start, end } of piecesBetween(markdown, skipped)) {
    const at = markdown.slice(start, end).search(sought)
    if (at >= 0) return start + at
  }
  return -1
}

function* piecesBetween(markdown: string, skipped: string): Generator<{ start: number; end: number }> {
  let start = 0
  for (const match of markdown.matchAll(new RegExp(skipped, 'gm'))) {
    if (match.index > start) yield { start, end: match.index }
    start = match.index + match[0].length
  }
  if (start < markdown.length) yield { start, end: markdown.length }
}

/** A pattern that finds a name, unless it is part of a longer word, a path or an address. */
export function standalone(name: string, { anyCase = false } = {}): RegExp {
  const before = `(?<![${WORD_CHARACTER}\\[\\/.:#@_\\-])`
  const after = `(?![${WORD_CHARACTER}\\/_\\-]|\\]\\(|[.@]${WORD_CHARACTER})`
  return new RegExp(before + escapeRe(name) + after, anyCase ? 'iv' : 'v')
}

/** The first heading of the top level, which is the name of the page. */
export function mainHeading(markdown: string): { text: string; start: number; end: number } | null {
  for (const match of markdown.matchAll(new RegExp(`${CODE}|^#[ \\t]+(?<text>\\S.*)$`, 'gm'))) {
    const text = match.groups?.text?.trim()
    if (text) return { text, start: match.index, end: match.index + match[0].length }
  }
  return null
}
