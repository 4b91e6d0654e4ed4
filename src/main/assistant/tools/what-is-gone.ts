// Measures what a new text of the model leaves out of the old one. A hurried model leaves out more than the user wanted, and it may have
// known only a part of the old text.

import { excerpt } from '../../../shared/text.ts'
import { terms } from '../../../shared/words/terms.ts'

/** Returns a function that tells which part of a statement's words a text has, from 0 to 1. */
export function partIn(text: string): (statement: string) => number {
  const present = new Set(terms(text))
  return (statement) => {
    const words = terms(statement)
    return words.length === 0 ? 1 : words.filter((word) => present.has(word)).length / words.length
  }
}

/** An instruction of a task is never longer, and stands nowhere else once it is replaced. */
const GONE_CHARS = 2000

/** Tells the model which lines a new text doesn't have in full; empty if there are none. */
export function whatIsGone(before: string, after: string): string {
  const partKept = partIn(after)
  const gone = before.split('\n').filter((line) => partKept(line) < 1)
  if (gone.length === 0) return ''
  return ` It no longer says:\n${excerpt(gone.join('\n'), 0, GONE_CHARS)}\nIf a part of that still holds, call this again with it in the text.`
}
