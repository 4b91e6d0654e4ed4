// Models are asked to end what only the user's notes say with "[@notes]", but each has its own ways to write that: "[notes]",
// "【@笔记】", "(from my notes)". Others would get to read a point whose mark nobody recognises, so any brackets at its beginning or end
// that name notes count. Between its words, as in "the price list (incl. delivery notes) comes on Monday", they are a part of the text.

import { INTERNAL, NOTED } from './summary-anchors.ts'

const NOTES = String.raw`(?:(?<!\p{L})(?:notes?|notiz(?:en)?|notas?)(?!\p{L})|笔记|筆記|メモ)`
const NAMES_NOTES = new RegExp(NOTES, 'iu')
/** In longer brackets, "备注" is an ordinary remark. */
const ONLY_NOTES = new RegExp(String.raw`^[^\p{L}]*(?:${NOTES}|备注|備註)[^\p{L}]*$`, 'iu')
const ONLY_INTERNAL = /^[^\p{L}]*internal[^\p{L}]*$/iu

/** A few words in brackets. A link has its text in brackets, too, and then its address. */
const BRACKETS = /(?:(?<!\])[({（]|[[［【])([^(){}（）[\]［］【】\n]{1,60})[)}）\]］】](?!\()/g
/** Without brackets; an address has letters before the sign or a dot behind the word. */
const BARE = /(?<![\p{L}\p{N}[._%+-])@notes(?![\p{L}\p{N}\]]|\.\p{L})/giu

const BEGINS = /(?:^|\n)[^\p{L}]*$/u
/** Between the last words of a point and its end, there may be anchors, a full stop or the end of bold text. */
const ENDS = /^[^\p{L}\p{N}[\n]*(?:$|\n|\[@?\d)/u
const EDGE_CHARS = 20

/** Returns a text by a model in which each mark that keeps a point from others has its usual form. */
export function withUsualMarks(text: string): string {
  const marked = text.replace(BRACKETS, (written, words: string, at: number) => {
    if (ONLY_NOTES.test(words)) return NOTED
    const end = at + written.length
    const isLast = ENDS.test(text.slice(end, end + EDGE_CHARS))
    if (!isLast && !BEGINS.test(text.slice(Math.max(0, at - EDGE_CHARS), at))) return written
    // Anchors are written in square brackets.
    const isAnchor = /^[[［【]/.test(written)
    if (isAnchor && ONLY_INTERNAL.test(words)) return INTERNAL
    if (isAnchor && (NAMES_NOTES.test(words) || (isLast && /@\s*\p{L}/u.test(words)))) return NOTED
    return NAMES_NOTES.test(words) ? `${written} ${NOTED}` : written
  })
  return marked.replace(BARE, NOTED)
}
