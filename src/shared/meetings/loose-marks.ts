// Models are asked to end what only the user's notes say with "[@notes]", but each has its own ways to write that: "[notes]",
// "【@笔记】", "(from my notes)". Others would get to read a point whose mark nobody recognises.

import { NOTED } from './summary-anchors.ts'

const NOTES = String.raw`(?:(?<!\p{L})(?:notes?|notiz(?:en)?|notas?)|笔记|筆記|メモ)(?!\p{L})`

/** Anchors are written in square brackets, so there it is enough that the notes are named last, or at the end of the point. */
const IN_SQUARE = new RegExp(String.raw`${NOTES}[^\p{L}]*$`, 'iu')
const AT_END = new RegExp(String.raw`${NOTES}|@\s*(?!internal)\p{L}`, 'iu')

const FROM = String.raw`(?:from|in|per|source|aus|laut)(?!\p{L}).{0,20}|(?:来自|在).{0,20}`
const WHOSE = `.{0,20}['’]s |(?:my|own|private|see|meine|siehe|我的|见) ?`
/** In round brackets, "(release notes)" is a part of the text, and "(from Leo's notes)" isn't. */
const IN_ROUND = new RegExp(
  String.raw`^[^\p{L}]*(?:only |nur |仅|只)?(?:${FROM}|${WHOSE})?${NOTES}(?: only| nur)?[^\p{L}]*$`,
  'iu',
)

/** A few words in brackets. A link has its address behind them. */
const SQUARE = /[[［【]([^[\]［］【】\n]{1,40})[\]］】](?!\()/g
const ROUND = /[(（]([^()（）\n]{1,40})[)）]/g
/** Without brackets; an address has letters before the sign or a dot behind the word. */
const BARE = /(?<![\p{L}\p{N}[._%+-])@notes(?![\p{L}\p{N}\]]|\.\p{L})/giu

/** Between the last words of a point and its end, there may be other anchors, a full stop or the end of bold text. */
const ENDS = /^[^\p{L}\p{N}[]*(?:$|\[@?\d)/mu
const END_CHARS = 12

/** Returns a text by a model in which each mark of the user's notes has its usual form. */
export function withUsualMarks(text: string): string {
  return text
    .replace(SQUARE, (written, words: string, at: number) => {
      const end = at + written.length
      const isLast = ENDS.test(text.slice(end, end + END_CHARS))
      return IN_SQUARE.test(words) || (isLast && AT_END.test(words)) ? NOTED : written
    })
    .replace(ROUND, (written, words: string) => (IN_ROUND.test(words) ? NOTED : written))
    .replace(BARE, NOTED)
}
