import { lowerCase } from '../../shared/text.ts'
import { isWithoutBlanks, wordsWithin } from '../../shared/words/word-edges.ts'
import type { Term } from './term-lists.ts'

/** The vowels of many scripts are marks on their letters: without them राम and रीमा are the same. */
const WORD = /[\p{L}\p{N}_][\p{L}\p{M}\p{N}_]*/gu
/** Begins below the scripts whose words have no blanks between them, and above those of most texts. */
const PLAIN = /^[\0-\u0dff]+$/

/** Characters of which each two neighbours count as one word, and as a number from `base` on: all are below 2³⁰. */
interface Pairs {
  first: number
  count: number
  base: number
}
const CHINESE: Pairs = { first: 0x3400, count: 0x6c00, base: 0 }
const KOREAN: Pairs = { first: 0xac00, count: 0x2ba4, base: CHINESE.count ** 2 }
const IN_PAIRS = /[\u3400-\u9fff\uac00-\ud7a3]/
const PARTS = /[\u3400-\u9fff]+|[\uac00-\ud7a3]+|[^\u3400-\u9fff\uac00-\ud7a3]+/g

/** Japanese has letters of two widths, and PDFs have an "ffi" that is one letter. */
const OTHER_WIDTH = /[\ufb00-\ufb06\uff01-\uffee]+/g

/** "And", "with", "for" and "the" are written together with the next word. */
const ARABIC_PREFIX = /^(?:[وف]?(?:[بك]?ال|لل)|و)(?=.{3})/

/**
 * The words that a text is searched by, in its order. Chinese has no blanks between words, and a Korean word takes on endings
 * (회의, 회의를), so both are cut into pairs. As numbers these are found in a fraction of the time.
 */
export function tokenize(text: string): Term[] {
  const lower = lowerCase(text.normalize('NFC').replace(OTHER_WIDTH, (run) => run.normalize('NFKC')))
  const terms: Term[] = joinedWords(lower)
  for (const run of lower.match(WORD) ?? []) {
    if (PLAIN.test(run)) {
      terms.push(isArabic(run.charCodeAt(0)) ? run.replace(ARABIC_PREFIX, '') : run)
      continue
    }
    for (const part of run.match(PARTS)!) {
      const pairs = pairsOf(part.charCodeAt(0))
      if (part.length === 1) terms.push(part)
      else if (!pairs) terms.push(...wordsWithin(part))
      else for (let at = 1; at < part.length; at++) terms.push(pairAt(part, at, pairs))
    }
  }
  return terms
}

const LETTERS_BEFORE = /(?<![a-z\d-])[a-z]{1,12}$/
const LETTERS_AFTER = /^[a-z]{1,12}(?![a-z\d-])/

/** Some write "wifi" and "email", others "Wi-Fi" and "e-mail". */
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

/** A term as it stands in the text in lower case. */
export function wordOf(term: Term): string {
  if (typeof term === 'string') return term
  const { first, count, base } = term < KOREAN.base ? CHINESE : KOREAN
  return String.fromCharCode(first + Math.floor((term - base) / count), first + ((term - base) % count))
}

const WORD_CHARACTER = /[\p{L}\p{M}\p{N}_]/u

/**
 * Where a word stands in a text, both in lower case: by itself if it does so anywhere, so that "ann" is marked in no
 * "planning". -1 when it is nowhere.
 */
export function findWord(text: string, word: string): number {
  const first = text.indexOf(word)
  if (isWrittenOn(word)) return first
  for (let at = first; at >= 0; at = text.indexOf(word, at + 1)) {
    const [before = '', after = ''] = [text[at - 1], text[at + word.length]]
    if (!isWithinWord(before) && !isWithinWord(after)) return at
  }
  return first
}

/** Whether other words may stand right beside it. */
const isWrittenOn = (word: string) => IN_PAIRS.test(word) || isWithoutBlanks(word)

function isWithinWord(neighbour: string): boolean {
  return WORD_CHARACTER.test(neighbour) && !isWrittenOn(neighbour)
}
