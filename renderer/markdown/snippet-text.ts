// The part of a page that a search or a mention found, as a reader of the page sees it. Its line breaks have become
// spaces, and it can begin or end within a link.

import type { WikiSearchHit } from '../../src/shared/contract/knowledge.ts'
import { inOneLine } from '../../src/shared/text.ts'

/** What is written and not read. The group of a mark, if it has one, is shown. */
const MARKS = [
  // Comments, also the end of one that began before.
  /<!--.*?(?:-->|$)|(?<=^…?)[^\s<]* ?-->/dg,
  // The page's name is shown of a link to a page unless it has another text.
  /(?:!?\[\[|(?<=^…))(?:[^[\]|]*\|)?([^[\]|]*)\]\]/dg,
  /(?:!?\[|(?<=^…))([^[\]]*)\]\([^()\s…]*\)?/dg,
  /(?<=^…)[\w./%#?=&:-]*\) ?/dg,
  /\[\[|\[\^[^[\]\s]*\]/dg,
  // Headings, lines, the borders of tables and boxes to tick.
  /(?<=^…?|\s)(?:#{1,6}|:?-{3,}:?|:-+:?|\||\[[ xX]\])(?=\s|$)/dg,
  // Inside a text, these are also a dash or a sign.
  /(?<=^…?|\s\s)[-*+>](?=\s)/dg,
  /`+|~~|\*(?=\S)|(?<=\S)\*/dg,
  /(?<![\p{L}\p{N}_])_{1,3}(?=[^\s_])|(?<=[^\s_])_{1,3}(?![\p{L}\p{N}_])/dgu,
]

type Found = Pick<WikiSearchHit, 'snippet' | 'matchStart' | 'matchLen'>

/** The text before the word that matched, the word, and the text after it. */
export function readSnippet({ snippet, matchStart, matchLen }: Found): [string, string, string] {
  const matchEnd = matchStart + matchLen
  const isHidden = new Uint8Array(snippet.length)
  for (const mark of MARKS) {
    for (const { indices } of snippet.matchAll(mark)) {
      const [from, to] = indices![0]!
      const [shownFrom, shownTo] = indices![1] ?? [to, to]
      const hides = (start: number, end: number) => Math.max(start, matchStart) < Math.min(end, matchEnd)
      // A word that was found in an address would else be nowhere to be seen.
      if (hides(from, shownFrom) || hides(shownTo, to)) continue
      isHidden.fill(1, from, shownFrom).fill(1, shownTo, to)
    }
  }
  const shown = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, at) => (isHidden[from + at] ? '' : snippet[from + at])).join('')
  return [shown(0, matchStart), shown(matchStart, matchEnd), shown(matchEnd, snippet.length)]
}

/** The same where no word is marked. */
export function snippetText(snippet: string): string {
  return inOneLine(readSnippet({ snippet, matchStart: 0, matchLen: 0 }).join(''))
}
