// The terms by which short texts are compared, such as memories, commitments and messages. Most terms are words.
// Chinese has no spaces between words, so each pair of neighbouring characters is a term.

import { lowerCase } from '../text.ts'
import { EAST_ASIAN } from './east-asian.ts'
import { containsThing, namesIn, tellsApart, thingsIn, withoutDates } from './particulars.ts'
import { wordsWithin } from './word-edges.ts'

const LATIN_STOP_WORDS =
  'the a an and or of to in on for with is are was were be i my me we our you your it its this that what which who did do does about at by from as have has had not any anything some how when where why can could should would will there'
const CHINESE_STOP_WORDS = '的 了 是 我 你 他 她 在 和 有 吗 呢 吧 就 都 也 把 被 这 那 什么 怎么 一下 一个'
const STOP_WORDS = new Set(`${LATIN_STOP_WORDS} ${CHINESE_STOP_WORDS}`.split(' '))

/** Finds words of any script. With only "a" to "z", "résumé" would become "sum". */
const WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}'-]+/gu
const ASIAN_RUN = new RegExp(`[${EAST_ASIAN}]+`, 'g')

/** The terms of a text, with those of East Asian scripts last. A term that occurs twice is returned twice. */
export function terms(text: string): string[] {
  const lower = lowerCase(text.normalize('NFC'))
  const words = (lower.replace(ASIAN_RUN, ' ').match(WORD) ?? [])
    .flatMap(wordsWithin)
    .map((word) => word.replace(/'s$/, ''))
  return [
    ...words.filter((word) => word.length >= 2 && !STOP_WORDS.has(word)),
    ...(lower.match(ASIAN_RUN) ?? []).flatMap(termsOfRun),
  ]
}

function termsOfRun(run: string): string[] {
  if (run.length === 1) return STOP_WORDS.has(run) ? [] : [run]
  const saysNothing = (pair: string) =>
    STOP_WORDS.has(pair) || (STOP_WORDS.has(pair[0]!) && STOP_WORDS.has(pair[1]!))
  return pairsIn(run).filter((pair) => !saysNothing(pair))
}

/** Shorter words begin many others by chance. */
const SHORTEST_PART = 4

/** Returns a function that tells whether a term stands among others, also in the plural or in a compound such as "Zahnarzttermin". */
export function isAmong(terms: readonly string[]): (term: string) => boolean {
  const begins = (word: string, part: string) => part.length >= SHORTEST_PART && word.startsWith(part)
  return (term) => terms.some((other) => other === term || begins(other, term) || begins(term, other))
}

/** All pairs of neighbouring characters. */
export function pairsIn(run: string): string[] {
  return Array.from({ length: Math.max(run.length - 1, 0) }, (_, at) => run.slice(at, at + 2))
}

/**
 * The words of a text with common ones such as "the", which `terms` leaves out: the limits for "says the same" of memories and of live
 * suggestions were measured with them.
 */
export function allWords(text: string): Set<string> {
  const lower = text.toLowerCase()
  const asian = lower.match(ASIAN_RUN)?.join('') ?? ''
  const words = lower.replace(ASIAN_RUN, ' ').match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}]*/gu) ?? []
  return new Set([...words.flatMap(wordsWithin), ...pairsIn(asian)])
}

/** The share of words that both sets contain, from 0 to 1. */
export function likenessOf<Word>(one: Set<Word>, other: Set<Word>): number {
  let shared = 0
  for (const word of one) if (other.has(word)) shared++
  return shared && shared / (one.size + other.size - shared)
}

/**
 * Returns a function that tells whether another text only says the same in other words: it has this share of the words in common, and
 * speaks of the same people, days and numbers.
 */
export function rewords(text: string, share: number): (other: string) => boolean {
  const words = new Set(terms(text))
  const isApart = tellsApart(text)
  return (other) => likenessOf(words, new Set(terms(other))) >= share && !isApart(other)
}

/** A message is about a matter if it contains this share of the matter's terms. The message may have many others. */
const SHARED_BY_MENTION = 0.5

/**
 * Returns a function that tells whether the message is about a certain matter, such as a to-do. Besides common words, the
 * thing has to be the same: a message about Lena's contract isn't about her invoice.
 */
export function mentions(message: string): (matter: string) => boolean {
  const said = new Set(terms(message))
  const isApart = tellsApart(withoutDates(message))
  const isNamed = containsThing(message)
  return (matter) => {
    if (!shareTerms(new Set(terms(matter)), said, SHARED_BY_MENTION) || isApart(withoutDates(matter)))
      return false
    const things = thingsIn(matter, { people: false })
    return things.length === 0 || things.some(isNamed)
  }
}

/** A model that sums up words in a line among others leaves at least this share of them. */
const SHARED_BY_SUMMARY = 0.3

/**
 * Returns a function that tells whether a line may have been made from this text, among others: it has one of its names, or some of its
 * words. In doubt it may, since the text was deleted.
 */
export function mayComeFrom(text: string): (line: string) => boolean {
  const said = new Set(terms(text))
  const names = new Set(terms(namesIn(text).join(' ')))
  return (line) => {
    const own = new Set(terms(line))
    return shareTerms(own, said, SHARED_BY_SUMMARY) || [...own].some((term) => names.has(term))
  }
}

/** Whether `said` contains this share of the sought terms, and at least two of them if there are more than one. */
export function shareTerms(sought: Set<string>, said: Set<string>, share: number): boolean {
  const shared = [...sought].filter((term) => said.has(term)).length
  return shared > 0 && shared >= Math.min(sought.size, 2) && shared >= sought.size * share
}
