// Turns HTML into plain text.

import { decodeHTML } from 'entities/decode'
import { markupPieces, withoutGaps } from './markup.ts'

/** Elements that are shown on lines of their own. */
const LINE_BLOCKS = 'p div li h1 h2 h3 h4 h5 h6 tr section article blockquote pre'.split(' ')
/**
 * Elements that usually contain other blocks. A line break is only added at their end if the last block has added none.
 */
const CONTAINERS = 'ul ol dl dt dd table nav header footer main aside form figure figcaption address'.split(
  ' ',
)
const BLOCKS = new Set([...LINE_BLOCKS, ...CONTAINERS])
const CELLS = new Set(['td', 'th'])
/** A line break in the source after one of these tags doesn't add an empty line. */
const WITHOUT_GAP = new Set('tr td th thead tbody tfoot li br'.split(' '))

/** Returns the text that people see in the browser. Cells of a table are separated by tabs. */
export function htmlToText(html: string): string {
  let text = ''
  let last = '\n'
  /** Whether a link has just ended and no other text came after it. */
  let endsLink = false
  /** HTML may leave out the end of a cell, so the next one can begin inside of it. */
  let isInCell = false
  /** Inside `pre`, where line breaks and spaces are shown as they are. */
  let isPreformatted = false
  /** The name of the last tag. */
  let tag = ''
  const add = (written: string) => {
    text += written
    last = written.at(-1) ?? last
  }
  for (const piece of markupPieces(withoutHiddenElements(html))) {
    if (typeof piece === 'string') {
      add(decodeHtmlEntities(isPreformatted ? piece : breaksAsSpaces(piece, last, tag)))
      if (piece.trim()) endsLink = false
      continue
    }
    const name = piece.name.toLowerCase()
    tag = name
    if (name === 'br' || (piece.isEnd && LINE_BLOCKS.includes(name))) add('\n')
    else if (CELLS.has(name)) {
      if (isInCell) add('\t')
      isInCell = !piece.isEnd
    } else if (BLOCKS.has(name) && !(name === 'tr' ? '\n' : '\n\t').includes(last)) add('\n')
    // The links of a menu often have no space between them, since their style separates them.
    else if (name === 'a' && !piece.isEnd && endsLink && !/\s/.test(last)) add(' ')
    if (name === 'tr') isInCell = false
    if (name === 'pre') isPreformatted = !piece.isEnd
    if (name === 'li' && !piece.isEnd) add('- ')
    if (name === 'a') endsLink = piece.isEnd
  }
  return withoutGaps(text.replace(/(?<![ \t])[ \t]+(?=\n)/g, ''))
}

/**
 * A line break in the source of a page counts as a space, or as an empty line if it stands alone between two blocks.
 */
function breaksAsSpaces(written: string, last: string, tag: string): string {
  if (last === '\n' && !written.trim() && written.includes('\n')) return WITHOUT_GAP.has(tag) ? '' : '\n'
  const words = written.replace(/[ \t\r\n]+/g, ' ')
  return /\s/.test(last) ? words.replace(/^ /, '') : words
}

export function decodeHtmlEntities(text: string): string {
  return decodeHTML(text).replaceAll('\u00a0', ' ')
}

/**
 * Removes comments and elements that the browser doesn't show, with their content. If one has no end, nothing is
 * removed, since it could be the rest of the page.
 */
function withoutHiddenElements(html: string): string {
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

/** Returns the content of the first title element, or an empty text. */
export function titleOf(html: string): string {
  const opening = /<title\b[^<>]*>/i.exec(html)
  if (!opening) return ''
  const start = opening.index + opening[0].length
  const length = html.slice(start).search(/<\/title\b/i)
  return length < 0 ? '' : decodeHtmlEntities(html.slice(start, start + length)).trim()
}
