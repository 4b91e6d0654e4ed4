// Takes the Markdown marks out of a snippet, the part of a page around the words that a search has found. The line breaks of a
// snippet have become spaces, and it can begin or end in the middle of a link.

import type { WikiSearchHit } from '../../src/shared/contract/wiki.ts'
import { inOneLine } from '../../src/shared/text.ts'
import { languageNow } from '../ui/language.ts'

/** A heading that Ombrel itself writes into pages. */
const OWN_HEADING =
  /(?<=^…?|\s)## (?:Summary|Key points|Full text|Action Items|Waiting On|Follow-ups|On screen|Transcript|Current|History|Log)/

/** What a reader of the page doesn't see. If an expression has a group, the text of the group is shown. */
const MARKS = [
  // Backslashes before a character that would be a mark without it. See `readSnippet`.
  /\\(?=[\ue000|])/dg,
  // Charts, which are written as a list of numbers.
  /(?<!`)```chart\s.*?(?:```|$)/dg,
  // Comments, also the end of a comment that begins before the snippet.
  /<!--.*?(?:-->|$)|(?<=^…?)[^\s<]* ?-->/dg,
  // The marks that keep a point of a summary from other people.
  / ?\[@(?:notes|internal)\]/dg,
  // Links to pages: "[[Plan]]" shows the name of the page, "[[Plan|our plan]]" the words after the line.
  /(?:!?\[\[|(?<=^…))(?:[^[\]|]*\|)?([^[\]|]*)\]\]/dg,
  /(?:!?\[|(?<=^…))([^[\]]*)\]\([^()\s…]*\)?/dg,
  /(?<=^…)[\w./%#?=&:-]*\) ?/dg,
  // The words around a link to a page begin without "…". Only an address has characters in this form.
  /^[\w./#?=&:-]*%[\dA-F]{2}[\w./%#?=&:-]*\) ?/dg,
  /\[\[|\[\^[^[\]\s]*\]/dg,
  // What Ombrel itself writes above the text of a page is always English, so it is left out before Chinese text.
  new RegExp(`${OWN_HEADING.source}(?=[-*[\\s]+\\p{Script=Han})`, 'dgu'),
  /(?<=^…?|\s)Meetings (?:with|about) \p{Script=Han}[^:]{0,60}:(?=\s)/dgu,
  // The same line when the name in it is what was searched for.
  /(?<=^…?|\s)Meetings (?:with|about) (?=\p{Script=Han})/dgu,
  // Who speaks in a transcript, where only the channel is known, and what stands above the text of a shared screen.
  /(?<=^…?|\s)## (?:mic|system)\s+_\([\d: –]+\)_(?=\s|$)/dg,
  /(?<=^…?|\s)_Text Ombrel read off the shared screen.*?(?:_(?=\s|$)|$)/dg,
  /(?<=^…)[\w\s().-]{0,90}the meeting clock\._(?=\s|$)/dg,
  // Marks of headings, lines, the borders of tables and checkboxes.
  /(?<=^…?|\s)(?:#{1,6}|\|(?::?-+:?\|)+|:?-{3,}:?|:-+:?|\||\[[ xX]\])(?=\s|$)/dg,
  // Marks of lists and quotes. After a single space they may be a dash or a sign, so two spaces are required.
  /(?<=^…?|\s\s)[-*+>](?=\s)/dg,
  // Between digits, asterisks are signs.
  /`+|~~|(?<!\d\*{0,2})\*(?=\S)|(?<=\S)\*(?!\*{0,2}\d)/dg,
  /(?<![\p{L}\p{N}_])_{1,3}(?=[^\s_])|(?<=[^\s_])_{1,3}(?![\p{L}\p{N}_])/dgu,
]

/** The same lines of Ombrel in a Chinese window, where they are left out before every text. */
const MARKS_IN_CHINESE = [
  ...MARKS,
  new RegExp(`${OWN_HEADING.source}(?=\\s|$)`, 'dg'),
  /(?:(?<=^…?|\s)Meetings |(?<=^…?))(?:with|about) [^:]{1,60}:(?=\s+- \d{4}-)/dg,
]

type Found = Pick<WikiSearchHit, 'snippet' | 'matchStart' | 'matchLen'>

/** Returns the text before the word that matched, the word, and the text after it. */
export function readSnippet({ snippet, matchStart, matchLen }: Found): [string, string, string] {
  const matchEnd = matchStart + matchLen
  const isHidden = new Uint8Array(snippet.length)
  // Other characters take the place of code and of each character after a backslash, so that no marks are found there.
  const written = snippet
    .replace(/(?<=\\)[!-/:-@[-`{}~]/g, '\ue000')
    .replace(/(?<!`)`([^`]+)`(?!`)/g, (_, code: string) => `\`${'\ue000'.repeat(code.length)}\``)
  for (const mark of languageNow() === 'zh' ? MARKS_IN_CHINESE : MARKS) {
    for (const { indices } of written.matchAll(mark)) {
      const [from, to] = indices![0]!
      const [shownFrom, shownTo] = indices![1] ?? [to, to]
      const hides = (start: number, end: number) => Math.max(start, matchStart) < Math.min(end, matchEnd)
      // Otherwise a word that was found in an address would be hidden.
      if (hides(from, shownFrom) || hides(shownTo, to)) continue
      isHidden.fill(1, from, shownFrom).fill(1, shownTo, to)
    }
  }
  const shown = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, at) => (isHidden[from + at] ? '' : snippet[from + at])).join('')
  return [shown(0, matchStart), shown(matchStart, matchEnd), shown(matchEnd, snippet.length)]
}

/** Returns the text of a snippet where the word that matched is not marked. */
export function snippetText(snippet: string): string {
  return inOneLine(readSnippet({ snippet, matchStart: 0, matchLen: 0 }).join(''))
}
