import { decodeXmlEntities, markupPieces, withoutGaps } from './markup.ts'

const LINE_ENDS = new Set('p div li h1 h2 h3 h4 h5 h6 tr section article blockquote pre'.split(' '))
const CELLS = new Set(['td', 'th'])

/** What a reader of the page sees, as plain text. */
export function htmlToText(html: string): string {
  let text = ''
  for (const piece of markupPieces(withoutUnseen(html))) {
    if (typeof piece === 'string') {
      text += decodeXmlEntities(piece)
      continue
    }
    const name = piece.name.toLowerCase()
    if (name === 'br' || (piece.isEnd && LINE_ENDS.has(name))) text += '\n'
    else if (piece.isEnd && CELLS.has(name)) text += '\t'
    else if (name === 'li') text += '- '
  }
  return withoutGaps(text.replace(/(?<![ \t])[ \t]+(?=\n)/g, ''))
}

/** Comments, and elements with all that is in them. One that never ends hides nothing. */
function withoutUnseen(html: string): string {
  const opening = /<(?:(head|script|style|noscript|title)\b|!--)/gi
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
  return length < 0 ? '' : decodeXmlEntities(html.slice(start, start + length)).trim()
}
