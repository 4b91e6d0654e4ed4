import type { WikiSearchHit } from '../../shared/contract/knowledge.ts'

export const SNIPPET_LEN = 140
/** So much is shown before the match. */
const SNIPPET_LEAD = 40

/** The text around a match, with its place in it. */
export function buildSnippet(
  content: string,
  firstIdx: number,
  rawLen: number,
): Pick<WikiSearchHit, 'snippet' | 'matchStart' | 'matchLen'> {
  const start = wholeCharacter(content, Math.max(0, firstIdx - SNIPPET_LEAD))
  const end = wholeCharacter(content, Math.min(content.length, start + SNIPPET_LEN))
  const before = start > 0 ? '…' : ''
  const shown = before + content.slice(start, end).replace(/[\r\n\t]/g, ' ')
  const matchStart = before.length + firstIdx - start
  const matchLen = Math.max(0, Math.min(rawLen, shown.length - matchStart))
  return { snippet: end < content.length ? `${shown}…` : shown, matchStart, matchLen }
}

/** A place between two characters: many signs, such as emoji, are stored as two. */
function wholeCharacter(text: string, at: number): number {
  return at > 0 && /[\udc00-\udfff]/.test(text.charAt(at)) ? at - 1 : at
}
