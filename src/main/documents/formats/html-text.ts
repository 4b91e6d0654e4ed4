import { decodeHTML } from 'entities/decode'
import { markupPieces, withoutGaps } from './markup.ts'

const LINES = 'p div li h1 h2 h3 h4 h5 h6 tr section article blockquote pre'.split(' ')
/** What only holds such lines, or is no more than one. */
const AROUND = 'ul ol dl dt dd table nav header footer main aside form figure figcaption address'.split(' ')
const BLOCKS = new Set([...LINES, ...AROUND])
const CELLS = new Set(['td', 'th'])
/** Their lines stand right below each other. */
const IN_A_ROW = new Set('tr td th thead tbody tfoot li br'.split(' '))

/** What a reader of the page sees, as plain text. */
export function htmlToText(html: string): string {
  let text = ''
  let last = '\n'
  let endsLink = false
  /** Whoever writes HTML may leave out the end of a cell. */
  let isInCell = false
  let hasOwnLines = false
  let tag = ''
  const add = (written: string) => {
    text += written
    last = written.at(-1) ?? last
  }
  for (const piece of markupPieces(withoutUnseen(html))) {
    if (typeof piece === 'string') {
      add(decodeHtmlEntities(hasOwnLines ? piece : inOneLine(piece, last, tag)))
      if (piece.trim()) endsLink = false
      continue
    }
    const name = piece.name.toLowerCase()
    tag = name
    if (name === 'br' || (piece.isEnd && LINES.includes(name))) add('\n')
    else if (CELLS.has(name)) {
      if (isInCell) add('\t')
      isInCell = !piece.isEnd
    } else if (BLOCKS.has(name) && !(name === 'tr' ? '\n' : '\n\t').includes(last)) add('\n')
    // The links of a menu stand apart without a blank between them.
    else if (name === 'a' && !piece.isEnd && endsLink && !/\s/.test(last)) add(' ')
    if (name === 'tr') isInCell = false
    if (name === 'pre') hasOwnLines = !piece.isEnd
    if (name === 'li' && !piece.isEnd) add('- ')
    if (name === 'a') endsLink = piece.isEnd
  }
  return withoutGaps(text.replace(/(?<![ \t])[ \t]+(?=\n)/g, ''))
}

/** Programs that write HTML break its lines anywhere; only between two blocks they mean to part them. */
function inOneLine(written: string, last: string, tag: string): string {
  if (last === '\n' && !written.trim() && written.includes('\n')) return IN_A_ROW.has(tag) ? '' : '\n'
  const words = written.replace(/[ \t\r\n]+/g, ' ')
  return /\s/.test(last) ? words.replace(/^ /, '') : words
}

export function decodeHtmlEntities(text: string): string {
  return decodeHTML(text).replaceAll('\u00a0', ' ')
}

/** Comments, and elements with all that is in them. One that never ends hides nothing. */
function withoutUnseen(html: string): string {
  const opening = /<(?:(head|script|style|noscript|template|title)\b|!--)/gi
  const endless = new Set<string>()
  let seen = ''
  let from = 0
  for (let found = opening.exec(html); found; found = opening.exec(html)) {
    const name = found[1]?.toLowerCase() ?? 'comment'
    if (endless.has(name)) continue
    const closing = name === 'comment' ? /-->/g : new RegExp(`</${name}\\b[^<>]*>`, 'gi')
    closing.lastIndex = opening.lastIndex
    if (closing.test(html)) {
      seen += html.slice(from, found.index)
      from = closing.lastIndex
      opening.lastIndex = from
    } else endless.add(name)
  }
  return seen + html.slice(from)
}

/** The content of the first title element; empty when there is none. */
export function titleOf(html: string): string {
  const opening = /<title\b[^<>]*>/i.exec(html)
  if (!opening) return ''
  const start = opening.index + opening[0].length
  const length = html.slice(start).search(/<\/title\b/i)
  return length < 0 ? '' : decodeHtmlEntities(html.slice(start, start + length)).trim()
}
