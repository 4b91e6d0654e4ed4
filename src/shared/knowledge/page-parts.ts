import { extOf, formatOf } from '../documents.ts'
import { readFront } from './front-matter.ts'
import { isMarkdown } from './is-markdown.ts'

export interface PagePart {
  text: string
  /** Only in Markdown, characters have a meaning besides themselves. */
  written: 'markdown' | 'plain' | 'code'
}

/** What stands above the text of a document: the heading, and perhaps a link to the original. */
const FULL_TEXT = /^## Full text\n\n(?:\[[^[\]\n]*\]\(assets\/[^()\n]*\)\n\n)?/m
/** What Ombrel itself writes into the text of a document: the names of slides and sheets, and at the end where it was copied. */
const NAMES = /^(## .*\n)/m
const ORIGIN = /(\n\n---\n(?:Captured from a screenshot|Saved from the clipboard) on .*\n*)$/

/**
 * Divides a page into its Markdown and the text of a document that wasn't written as Markdown. Read as Markdown, the clauses 5 and 7
 * would be 5 and 6, and "[Ann]: Hi" would be the address of a link, which isn't shown.
 */
export function partsOfPage(front: string, body: string): PagePart[] {
  const { field } = readFront(front)
  const heading = FULL_TEXT.exec(body)
  const begin = heading ? heading.index + heading[0].length : body.length
  const text = body.slice(begin)
  const written = text ? writtenAs(text, field) : 'markdown'
  if (written === 'markdown') return [{ text: body, written }]
  const hasNames = ['pptx', 'xlsx'].includes(extOf(field('source')))
  const pieces = written === 'code' ? [text] : text.split(hasNames ? NAMES : ORIGIN)
  // What Ombrel has written stands between the pieces.
  return [body.slice(0, begin), ...pieces]
    .map((piece, at): PagePart => ({ text: piece, written: at % 2 ? written : 'markdown' }))
    .filter(({ text }) => text)
}

/** A text that comes in one of these ways is somebody's own. Those of the others, except files, are from Ombrel or a model. */
const PASTED = ['pasted', 'clipboard', 'snap']

function writtenAs(text: string, field: (key: string) => string): PagePart['written'] {
  const format = formatOf(field('source'))
  const via = field('via') || (format ? 'file' : 'pasted')
  if (PASTED.includes(via)) return isMarkdown(text) ? 'markdown' : 'plain'
  if (via !== 'file' || !format || format.written === 'markdown') return 'markdown'
  // Earlier versions stored code as a code block.
  if (format.written === 'code') return text.startsWith('```') ? 'markdown' : 'code'
  // The converter writes Markdown, but of most PDFs it gives only the text.
  return !field('converter') || (format.reader === 'pdf' && !isMarkdown(text)) ? 'plain' : 'markdown'
}
