// The index of words has two parts: a file, and in memory what has changed since that was written.

import type { Term } from '../term-lists.ts'

/** A page as it was when its words were taken in. */
export interface IndexedPage {
  /** By which those who ask know it; -1 once it has changed or is gone. */
  number: number
  path: string
  /** Another one for every state of the file. */
  version: string
  /** When the user sees it to have changed. */
  mtime: number
  /** The numbers of its texts in the part. */
  first: number
  end: number
}

/** The texts that hold a term, in their order, and how often it stands in each. */
export interface Places {
  texts: Uint32Array
  times: Uint32Array
}

export interface IndexPart {
  /** In the order of their texts. */
  pages: IndexedPage[]
  /** Of each text, in terms; 0 where it doesn't count in a ranking, or no more. */
  lengths: { readonly length: number; [text: number]: number }
  /** Where each text stands in its page. */
  begins: ArrayLike<number>
  ends: ArrayLike<number>
  placesOf(term: Term): Places
  /** Words that hold others, see `isMixed`. */
  mixedWords(): string[]
  /** Every term as it is written, in the order of its characters. */
  entries(): Iterable<[word: string, places: Places]>
}

export const NO_PLACES: Places = { texts: new Uint32Array(0), times: new Uint32Array(0) }

const LATIN = 'a-z0-9\\u00c0-\\u024f\\u1e00-\\u1eff'
const CYRILLIC = '\\u0400-\\u052f'
const GREEK = '\\u0370-\\u03ff'
/** A word that is always found by itself, unless it stands within a mixed one. */
export const WHOLE_WORD = new RegExp(`^(?:[${LATIN}]+|[${CYRILLIC}]+|[${GREEK}]+)$`)
const HAS_LETTER = new RegExp(`[${LATIN}${CYRILLIC}${GREEK}]`)

/** Who seeks "ann" also means the one in "_ann_", which counts as one word. */
export function isMixed(word: string): boolean {
  return HAS_LETTER.test(word) && !WHOLE_WORD.test(word) && !word.startsWith('[[')
}
