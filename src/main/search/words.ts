// Splits texts into the words that the search knows, in all languages.

import { asSearched } from '../../shared/words/searchable.ts'
import { isWithoutSpaces, wordsWithin } from '../../shared/words/word-edges.ts'

/** A word as text, or as a number below 2³⁰. `wordOf` returns the text for both. */
export type Term = string | number

/** Includes marks, since the vowels of many scripts are marks on their letters. Without them, राम and रीमा would be the same. */
const WORD = /[\p{L}\p{N}_][\p{L}\p{M}\p{N}_]*/gu
/** Matches most words of scripts with spaces between words. All scripts without them begin at U+0E00 or later. */
const PLAIN = /^[\0-\u0dff]+$/

/** A script in which each pair of neighbouring characters counts as a word. A pair becomes a number from `base` up, below 2³⁰. */
interface Pairs {
  first: number
  count: number
  base: number
}
const CHINESE: Pairs = { first: 0x3400, count: 0x6c00, base: 0 }
const KOREAN: Pairs = { first: 0xac00, count: 0x2ba4, base: CHINESE.count ** 2 }
const IN_PAIRS = /[\u3400-\u9fff\uac00-\ud7a3]/
const PARTS = /[\u3400-\u9fff]+|[\uac00-\ud7a3]+|[^\u3400-\u9fff\uac00-\ud7a3]+/g

/** Matches characters that are other forms of usual ones: full-width and half-width letters, and the "ﬃ" of PDFs. */
const OTHER_WIDTH = /[\ufb00-\ufb06\uff01-\uffee]+/g

/** Matches the Arabic words for "and", "with", "for" and "the", which are written together with the next word. */
const ARABIC_PREFIX = /^(?:[وف]?(?:[بك]?ال|لل)|و)(?=.{3})/

/**
 * Returns the words of a text in their order. Chinese has no spaces between words, and Korean words have endings (회의, 회의를), so
 * both are split into pairs of characters. Pairs are numbers, since these are found much faster.
 */
export function tokenize(text: string): Term[] {
  const lower = inUsualForm(text)
  const terms: Term[] = joinedWords(lower)
  for (const run of lower.match(WORD) ?? []) {
    if (PLAIN.test(run)) {
      terms.push(isArabic(run.charCodeAt(0)) ? run.replace(ARABIC_PREFIX, '') : run)
      continue
    }
    for (const part of run.match(PARTS)!) {
      const pairs = pairsOf(part.charCodeAt(0))
      if (part.length === 1) terms.push(part)
      else if (!pairs) for (const word of wordsWithin(part)) terms.push(word)
      else for (let at = 1; at < part.length; at++) terms.push(pairAt(part, at, pairs))
    }
  }
  return terms
}

function inUsualForm(text: string): string {
  return asSearched(text.normalize('NFC').replace(OTHER_WIDTH, (run) => run.normalize('NFKC')))
}

const RUN_OF_PAIRS = /[\u3400-\u9fff]{2,}|[\uac00-\ud7a3]{2,}/g

/**
 * Returns the last character of each run of pairs. All others are the first of a pair, so with these the index finds a single
 * character wherever it stands.
 */
export function lastInPairs(text: string): string[] {
  return IN_PAIRS.test(text) ? (inUsualForm(text).match(RUN_OF_PAIRS) ?? []).map((run) => run.at(-1)!) : []
}

/**
 * Returns the numbers of the pairs that begin with this character, up to but not including `end`; null for other words.
 */
export function pairsWith(word: Term): { first: number; end: number } | null {
  const pairs = typeof word === 'string' && word.length === 1 ? pairsOf(word.charCodeAt(0)) : undefined
  if (!pairs) return null
  const first = pairs.base + ((word as string).charCodeAt(0) - pairs.first) * pairs.count
  return { first, end: first + pairs.count }
}

const LETTERS_BEFORE = /(?<![a-z\d-])[a-z]{1,12}$/
const LETTERS_AFTER = /^[a-z]{1,12}(?![a-z\d-])/

/** Returns words with a hyphen as one word, since some people write "wifi" and others "Wi-Fi". */
function joinedWords(lower: string): string[] {
  const words: string[] = []
  for (let at = lower.indexOf('-'); at >= 0; at = lower.indexOf('-', at + 1)) {
    const [before] = LETTERS_BEFORE.exec(lower.slice(Math.max(0, at - 13), at)) ?? []
    const [after] = (before && LETTERS_AFTER.exec(lower.slice(at + 1, at + 14))) || []
    if (after) words.push(before + after)
  }
  return words
}

const isArabic = (code: number) => code >= 0x620 && code <= 0x64a

function pairsOf(code: number): Pairs | undefined {
  return [CHINESE, KOREAN].find(({ first, count }) => code >= first && code < first + count)
}

function pairAt(part: string, at: number, { first, count, base }: Pairs): number {
  return base + (part.charCodeAt(at - 1) - first) * count + part.charCodeAt(at) - first
}

/** Returns a term as it is written in the text, in lower case. */
export function wordOf(term: Term): string {
  if (typeof term === 'string') return term
  const { first, count, base } = term < KOREAN.base ? CHINESE : KOREAN
  return String.fromCharCode(first + Math.floor((term - base) / count), first + ((term - base) % count))
}

/** Copies a word. A long word that was cut out of a text would otherwise keep the whole text in memory. */
export function standingAlone(word: string): string {
  return ` ${word}`.slice(1)
}

const WORD_CHARACTER = /[\p{L}\p{M}\p{N}_]/u

/**
 * Returns the position of a word in a text, or -1. Both must be as `asSearched` returns them. Prefers a separate word, so that "ann" isn't found
 * in "planning" when it also occurs by itself.
 */
export function findWord(text: string, word: string): number {
  const first = text.indexOf(word)
  if (needsNoSpace(word)) return first
  for (let at = first; at >= 0; at = text.indexOf(word, at + 1)) {
    const [before = '', after = ''] = [text[at - 1], text[at + word.length]]
    if (!isWithinWord(before) && !isWithinWord(after)) return at
  }
  return first
}

/** Whether this word can be written without a space between it and the next word. */
const needsNoSpace = (word: string) => IN_PAIRS.test(word) || isWithoutSpaces(word)

function isWithinWord(neighbour: string): boolean {
  return WORD_CHARACTER.test(neighbour) && !needsNoSpace(neighbour)
}
