// Turns the Markdown of a summary into the lines that its editor shows, and back. The marks of a line and its anchors, such as
// "[@12:03]", which say where in the transcript it comes from, are hidden but kept. A line without changes is written back
// exactly as it was.

import { Fragment, type Node, Schema } from 'prosemirror-model'
import { textToCopy } from '../../../../src/shared/meetings/own-notes.ts'
import {
  anchorsOf,
  NOTED,
  privateMark,
  stripAnchors,
} from '../../../../src/shared/meetings/summary-anchors.ts'

/** Everything before the text of a line: empty lines above it, its indentation, and the marks of a heading, item or quote. */
const START = /^\s*(?:(?:#{1,6}|[-*+](?:[ \t]+\[[ xX]\])?|\d{1,9}[.)]|>)[ \t]+)*/

export const PARAGRAPH = '\n'

export interface LineAttributes {
  /** The hidden part before the text, as in `START`. */
  start: string
  anchors: string
  /** The original Markdown of the line; empty for a new line. */
  source: string
}

export const schema = new Schema({
  nodes: {
    doc: { content: 'line+' },
    line: {
      content: 'text*',
      attrs: { start: { default: PARAGRAPH }, anchors: { default: '' }, source: { default: '' } },
      // A line that is moved or copied within a summary keeps its marks. Everything else that is pasted becomes paragraphs.
      parseDOM: [{ tag: 'div[data-line]', getAttrs: ({ dataset }) => marksOf(dataset.line!) }, { tag: 'p' }],
      toDOM: ({ attrs: { start, anchors } }) => [
        'div',
        { ...lookOf(start), 'data-line': start + anchors },
        0,
      ],
    },
    text: {},
  },
  marks: {
    strong: {
      parseDOM: [{ tag: 'strong' }, { tag: 'b' }],
      toDOM: () => ['strong', { class: 'font-semibold text-ink' }, 0],
    },
    /** A text that other people don't get, and the mark that says why. A line that it is copied into must not be sent to them either. */
    noted: {
      attrs: { mark: { default: NOTED } },
      inclusive: false,
      parseDOM: [{ tag: 'span[data-noted]', getAttrs: ({ dataset }) => ({ mark: dataset.noted || NOTED }) }],
      toDOM: ({ attrs: { mark } }) => ['span', { 'data-noted': mark }, 0],
    },
  },
})

/** Returns the text of copied lines for other applications. */
export function copiedText(content: Fragment): string {
  const lines: string[] = []
  content.forEach((line) => {
    const text = line.textBetween(0, line.content.size)
    lines.push([text, ...notedIn(line)].join(' '))
  })
  return textToCopy(lines.join('\n'))
}

/** The marks of the texts in a line that other people don't get. */
function notedIn(line: Node): string[] {
  const marks = line.children.flatMap((piece) =>
    piece.marks.filter(({ type }) => type === schema.marks.noted),
  )
  return [...new Set(marks.map(({ attrs }) => attrs.mark as string))]
}

/** Returns the style of a line, which must look as `markdown.tsx` shows it. */
function lookOf(start: string): { class: string; style?: string } {
  const heading = /#+/.exec(start)?.[0].length
  if (heading) {
    return heading > 2
      ? { class: 'mt-4 mb-1.5 font-semibold text-ink' }
      : { class: 'mt-6 mb-2 text-xs font-semibold tracking-widest text-muted uppercase' }
  }
  if (!isItem(start)) return { class: start.includes('>') ? 'my-1 text-base text-muted' : 'my-2.5' }
  const number = /\d+[.)]/.exec(start)?.[0]
  const marker = number ? `"${number} "` : 'disc'
  const indentation = start.replace(/^\n+/, '').search(/\S|$/)
  const margin = `${1.25 * (1 + Math.floor(indentation / 2))}rem`
  return {
    class: 'my-1 list-item marker:text-faint',
    style: `list-style-type: ${marker}; margin-left: ${margin}`,
  }
}

export const isItem = (start: string) => /[-*+\d][.)]?[ \t]/.test(start)

export function linesOf(markdown: string): Node {
  // Empty lines are kept with the line below them.
  const sources = markdown.trimEnd().split(/(?<=[^\n])\n/)
  return schema.node('doc', null, sources.map(lineOf))
}

/**
 * Turns pasted text into lines. Plain lines become paragraphs of their own, since Markdown would join them; the rows of a table
 * must stay together.
 */
export function pastedLines(text: string): Node[] {
  return linesOf(text.replace(/\r\n?/g, '\n')).children.map((line) => {
    const { start, anchors } = line.attrs as LineAttributes
    if (start || line.textContent.startsWith('|')) return line
    return schema.node('line', { anchors }, line.content)
  })
}

function lineOf(source: string): Node {
  const marks = marksOf(source)
  const text = stripAnchors(source.slice(marks.start.length)).trimEnd()
  return schema.node('line', { ...marks, source }, inline(text, privateMark(marks.anchors)))
}

function marksOf(source: string): Omit<LineAttributes, 'source'> {
  return { start: START.exec(source)![0], anchors: anchorsOf(source).join(' ') }
}

const BOLD = /\*\*(?=\S)([^*]+)(?<=\S)\*\*/

function inline(text: string, mark?: string): Node[] {
  const noted = mark ? [schema.mark('noted', { mark })] : []
  // Pieces with an odd index were between the marks of bold text.
  return text
    .split(BOLD)
    .flatMap((piece, at) =>
      piece ? schema.text(piece, at % 2 ? [schema.mark('strong'), ...noted] : noted) : [],
    )
}

export function markdownOf(doc: Node): string {
  const lines: string[] = []
  doc.forEach((line) => {
    if (line.textContent.trim()) lines.push(markdownOfLine(line))
  })
  return lines.join('\n').trim()
}

function markdownOfLine(line: Node): string {
  const { start, anchors, source } = line.attrs as LineAttributes
  if (source && line.eq(lineOf(source))) return source
  const { noted } = schema.marks
  // Without the mark, bold text is in one piece again.
  const pieces = line.children.map((piece) => piece.mark(noted.removeFromSet(piece.marks)))
  // A point that was copied from elsewhere may have its mark in the text.
  const text = stripAnchors(markdownIn(Fragment.from(pieces))).trimEnd()
  const added = notedIn(line).filter((mark) => !anchors.includes(mark))
  return [start + text, anchors, ...added].filter(Boolean).join(' ')
}

function markdownIn(content: Fragment): string {
  let markdown = ''
  content.forEach(({ text = '', marks }) => {
    // Markdown doesn't read "**" as bold next to a space, so spaces go outside of the marks.
    const [, before, words, after] = /^(\s*)(.*?)(\s*)$/s.exec(text)!
    markdown += marks.length > 0 && words ? `${before}**${words}**${after}` : text
  })
  return markdown
}
