import type { WikiSearchHit } from '../../shared/contract/knowledge.ts'
import { excerpt } from '../../shared/text.ts'

export const SNIPPET_LEN = 140
/** So much is shown before the match. */
const SNIPPET_LEAD = 40

/** The text around a match, with its place in it. */
export function buildSnippet(
  content: string,
  firstIdx: number,
  rawLen: number,
): Pick<WikiSearchHit, 'snippet' | 'matchStart' | 'matchLen'> {
  const start = Math.max(0, firstIdx - SNIPPET_LEAD)
  const end = Math.min(content.length, start + SNIPPET_LEN)
  const before = start > 0 ? '…' : ''
  const shown = before + excerpt(content, start, end).replace(/[\r\n\t]/g, ' ')
  const matchStart = before.length + excerpt(content, start, firstIdx).length
  const matchLen = Math.max(0, Math.min(rawLen, shown.length - matchStart))
  return { snippet: end < content.length ? `${shown}…` : shown, matchStart, matchLen }
}
