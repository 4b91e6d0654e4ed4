import { pairsIn } from '../../shared/terms.ts'
import { lowerCase } from '../../shared/text.ts'
import { isWithoutBlanks, wordsWithin } from '../../shared/word-edges.ts'
import type { Term } from './term-lists.ts'

/** The vowels of many scripts are marks on their letters: without them राम and रीमा are the same. */
const WORD = /[\p{L}\p{N}_][\p{L}\p{M}\p{N}_]*/gu
/** Begins below the scripts whose words have no blanks between them, and above those of most texts. */
const PLAIN = /^[\0-\u0dff]+$/
const CHINESE = /[\u3400-\u9fff]/
const CHINESE_OR_NOT = /[\u3400-\u9fff]+|[^\u3400-\u9fff]+/g

const ARABIC = /^[\u0620-\u064a]/
/** "And", "with", "for" and "the" are written together with the next word. */
const ARABIC_PREFIX = /^(?:[وف]?(?:[بك]?ال|لل)|و)(?=.{3})/

const KOREAN = /[\uac00-\ud7af]/
const KOREAN_OR_NOT = /[\uac00-\ud7af]+|[^\uac00-\ud7af]+/g

/**
 * The words that a text is searched by, in its order. Chinese has no blanks between words, so each two neighbours count as
 * one, and as a number: an index of Chinese pages is then made in two thirds of the time. A Korean word takes on endings
 * (회의, 회의를), so it is cut in the same way.
 */
export function tokenize(text: string): Term[] {
  const lower = lowerCase(text.normalize('NFC'))
  const terms: Term[] = joinedWords(lower)
  for (const run of lower.match(WORD) ?? []) {
    if (PLAIN.test(run)) {
      terms.push(ARABIC.test(run) ? run.replace(ARABIC_PREFIX, '') : run)
      continue
    }
    for (const part of run.match(CHINESE_OR_NOT)!) {
      if (part.length === 1) terms.push(part)
      else if (!CHINESE.test(part)) terms.push(...wordsIn(part))
      else
        for (let at = 1; at < part.length; at++)
          terms.push(pair(part.charCodeAt(at - 1), part.charCodeAt(at)))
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

function wordsIn(part: string): string[] {
  if (KOREAN.test(part)) {
    return part
      .match(KOREAN_OR_NOT)!
      .flatMap((run) => (KOREAN.test(run) && run.length > 1 ? pairsIn(run) : run))
  }
  return wordsWithin(part)
}

const FIRST = 0x3400
/** As many as there are characters, and so few that a pair stays a small integer. */
const RADIX = 0x6c00

const pair = (one: number, other: number) => (one - FIRST) * RADIX + other - FIRST

/** A term as it stands in the text in lower case. */
export function wordOf(term: Term): string {
  if (typeof term === 'string') return term
  return String.fromCharCode(FIRST + Math.floor(term / RADIX), FIRST + (term % RADIX))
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
const isWrittenOn = (word: string) => CHINESE.test(word) || KOREAN.test(word) || isWithoutBlanks(word)

function isWithinWord(neighbour: string): boolean {
  return WORD_CHARACTER.test(neighbour) && !isWrittenOn(neighbour)
}
