import type { WikiSearchHit } from '../../shared/contract/wiki.ts'
import { noteMarkAfter } from '../../shared/meetings/summary-anchors.ts'
import { excerpt } from '../../shared/text.ts'

export const SNIPPET_LEN = 140
/** How many characters are shown before the match. */
const SNIPPET_LEAD = 40

/** Returns the text around a match, and the position of the match in that text. */
export function buildSnippet(
  content: string,
  matchAt: number,
  length: number,
): Pick<WikiSearchHit, 'snippet' | 'matchStart' | 'matchLen'> {
  const start = Math.max(0, matchAt - SNIPPET_LEAD)
  const end = Math.min(content.length, start + SNIPPET_LEN)
  const before = start > 0 ? '…' : ''
  const shown = before + excerpt(content, start, end).replace(/[\r\n\t]/g, ' ')
  const matchStart = before.length + excerpt(content, start, matchAt).length
  const matchLen = Math.max(0, Math.min(length, shown.length - matchStart))
  const after = end < content.length ? `…${noteMarkAfter(content, end)}` : ''
  return { snippet: shown + after, matchStart, matchLen }
}
