// What of a Markdown text is prose: neither code nor a heading, a link or an address.

import { escapeRe, WORD_CHARACTER } from '../text.ts'

/** A line may stand in a quote or a list. */
const LINE_START = '^(?:[ \\t>]|[\\-*+][ \\t]|\\d{1,9}[.\\)][ \\t])*'
/** A block goes on to the line that closes it, or to the end of the text. */
const CODE_BLOCK = `${LINE_START}(?<fence>\`{3,}|~{3,})(?=[^\`\\n]*$)(?:[^]*?\\n[ \\t>]*\\k<fence>[\`~]*[ \\t\\r]*$|[^]*)`
const CODE_SPAN = '(?<!`)(?<ticks>`+)(?!`)(?:(?!\\n[ \\t\\r]*\\n)[^])*?(?<!`)\\k<ticks>(?!`)'
const CODE = `${CODE_BLOCK}|${CODE_SPAN}`

const NO_PROSE = [
  CODE,
  // A page is named by its first heading, and the name must stay as it is.
  '^ {0,3}#{1,6}[ \\t].*',
  '\\[\\[[^\\[\\]\\n]+\\]\\]',
  // A link that has no end, because it is still being written, goes on to the end of its line.
  '(?:\\[[^\\[\\]\\n]*)?\\]\\([^\\(\\)\\n]*(?:\\([^\\(\\)\\n]*\\)[^\\(\\)\\n]*)*\\)?',
  '\\[[^\\[\\]\\n]*\\]\\[[^\\[\\]\\n]*\\]',
  '^ {0,3}\\[(?!\\^)[^\\[\\]\\n]+\\]:.*',
  '<!--(?:[^]*?-->|[^]*)',
  '</?[A-Za-z][^<>\\n]*>',
  '://[!-~]*',
].join('|')

type Change = (prose: string) => string

export function changeProse(markdown: string, change: Change): string {
  return changeOthers(markdown, NO_PROSE, change)
}

/** Changes headings and links too. */
export function changeOutsideCode(markdown: string, change: Change): string {
  return changeOthers(markdown, CODE, change)
}

function changeOthers(markdown: string, kept: string, change: Change): string {
  const parts: string[] = []
  let end = 0
  for (const piece of piecesBetween(markdown, kept)) {
    parts.push(markdown.slice(end, piece.start), change(markdown.slice(piece.start, piece.end)))
    end = piece.end
  }
  return parts.join('') + markdown.slice(end)
}

/** Where the first match in prose begins; -1 when there is none. */
export function findInProse(markdown: string, sought: RegExp): number {
  return findIn(markdown, NO_PROSE, sought)
}

/** Finds in headings and links too. */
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

/** Finds a name that is no part of a longer word, of a path or of an address. */
export function standalone(name: string, { anyCase = false } = {}): RegExp {
  const before = `(?<![${WORD_CHARACTER}\\[\\/.:#@_\\-])`
  const after = `(?![${WORD_CHARACTER}\\/_\\-]|\\]\\(|[.@]${WORD_CHARACTER})`
  return new RegExp(before + escapeRe(name) + after, anyCase ? 'iv' : 'v')
}

/** The heading that names a page: the first large one that isn't code. */
export function mainHeading(markdown: string): { text: string; start: number; end: number } | null {
  for (const match of markdown.matchAll(new RegExp(`${CODE}|^#[ \\t]+(?<text>\\S.*)$`, 'gm'))) {
    const text = match.groups?.text?.trim()
    if (text) return { text, start: match.index, end: match.index + match[0].length }
  }
  return null
}
