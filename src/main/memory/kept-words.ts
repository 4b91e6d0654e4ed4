// Compares the words of two texts to find out whether one still says what the other says. When a model rewrites or
// merges memories, pages or tasks, this makes sure that nothing is lost.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { excerpt } from '../../shared/text.ts'
import { correctsParticulars, particularsLeftOut } from '../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../shared/words/terms.ts'

export type MemoryText = Pick<MemoryEntry, 'description' | 'body'>

export const textOf = ({ description, body }: MemoryText) => `${description}\n${body}`
/** What a memory says. The description counts only when there is no body, since otherwise it repeats the body. */
export const statementOf = ({ description, body }: MemoryText) => body || description

const SHARED_WITH_LINE = 0.4

/** Returns a function that tells whether a line is about what a memory says, and not only about the same person or company. */
export function speaksOf(memory: MemoryText): (line: string) => boolean {
  const words = new Set(terms(statementOf(memory)))
  return (line) => shareTerms(words, new Set(terms(line)), SHARED_WITH_LINE)
}

/** Whether one text has every word of the other that carries meaning. */
export function saysAllOf(one: MemoryText, other: MemoryText): boolean {
  const words = tellingWords(textOf(other))
  return words.length > 0 && partKept(words, new Set(tellingWords(textOf(one)))) === 1
}

/** Whether a memory says in other words what somebody has said: it has no other names or numbers, and half of its words. */
export function retells(memory: MemoryText, said: string): boolean {
  return tellerOf(said)(statementOf(memory), 0.5)
}

/** Returns a function that tells whether a text has this share of the words of a statement, and all its names and numbers. */
function tellerOf(text: string): (statement: string, share: number) => boolean {
  const present = new Set(singleWords(text))
  return (statement, share) =>
    partKept(singleWords(statement), present) >= share && particularsLeftOut(statement, text).length === 0
}

/** Returns the share of these words that are present, from 0 to 1. */
function partKept(words: string[], present: Set<string>): number {
  return words.length === 0 ? 1 : words.filter((word) => present.has(word)).length / words.length
}

/** Returns a function that tells which part of a statement's words a text has, from 0 to 1. */
export function partIn(text: string): (statement: string) => number {
  const present = new Set(terms(text))
  return (statement) => partKept(terms(statement), present)
}

/** The words of a text that an earlier one doesn't have. */
export function newWordsIn(text: string, before: string): string {
  const known = new Set(before.split(/\s+/))
  const words = text.split(/\s+/).filter((word) => !known.has(word))
  return words.join(' ')
}

/** The lines of a text that another one doesn't have word for word, or not as often. "Carl ✅" isn't "Carl ❌". */
export function linesWithout(text: string, other: string): string[] {
  const plain = (line: string) => (line.toLowerCase().match(/[\p{L}\p{M}\p{N}\p{S}]+/gu) ?? []).join(' ')
  const left = new Map<string, number>()
  for (const line of other.split('\n').map(plain)) left.set(line, (left.get(line) ?? 0) + 1)
  return text.split('\n').filter((line) => {
    const words = plain(line)
    const count = left.get(words) ?? 0
    left.set(words, count - 1)
    return words !== '' && count <= 0
  })
}

/** An instruction of a task is never longer, and stands nowhere else once it is replaced. */
const GONE_CHARS = 2000

export const NO_LONGER_SAYS = ' It no longer says:'

/** Tells the model which lines a new text doesn't have in full; empty if there are none. */
export function whatIsGone(before: string, after: string): string {
  const part = partIn(after)
  const gone = before.split('\n').filter((line) => part(line) < 1)
  if (gone.length === 0) return ''
  return `${NO_LONGER_SAYS}\n${excerpt(gone.join('\n'), 0, GONE_CHARS)}\nIf a part of that still holds, call this again with it in the text.`
}

/** A statement is still there if a text has this share of its words. */
const KEPT = 0.7
export const stillSays = (text: string, statement: string) => tellerOf(text)(statement, KEPT)
/** Finds the end of a statement, such as one price in a list. "Am 13. abends" is only one. */
const STATEMENT_END = /(?!(?<=\d)\. \p{Ll})[.,;:!?](?=\s|$)|[。，；、：！？\n]/u
const statementsIn = (text: string) => text.split(STATEMENT_END).filter((part) => part.trim())

/**
 * Whether a text that corrects a memory still says the rest of it. After "Paula has a new phone number", she still runs the reception.
 * `said` is what the user has said of it.
 */
export function keepsTheRest(text: string, memory: MemoryText, said = text): boolean {
  const [before, after] = [statementOf(memory), text].map(withoutOutdated) as [string, string]
  const tellers = statementsIn(after).map(tellerOf)
  const isKept = (statement: string) => tellers.some((tells) => tells(statement, KEPT))
  const changed = statementsIn(before).filter((statement) => !isKept(statement))
  if (changed.length === 0 || stillSays(after, before)) return true
  return isSameMatter(after, before) && correctsParticulars({ before, after, changed, said })
}

/** Whether a text may be about what a memory tells. A model may have taken another memory for the one that is corrected. */
export function isSameMatter(text: string, before: string): boolean {
  const words = tellingWords(before).filter((word) => !/^(?:user|用户)$/.test(word))
  return partKept(words, new Set(tellingWords(text))) > 0 || particularsLeftOut(text, before).length === 0
}

/** Begins the line in which a corrected memory tells what it said before. */
export const PREVIOUSLY = 'Previously:'
const OUTDATED = new RegExp(`${PREVIOUSLY}.*`, 'g')
export const withoutOutdated = (text: string) => text.replace(OUTDATED, '')
export const outdatedIn = (text: string): string[] => text.match(OUTDATED) ?? []

/** Whether a text that a model has rewritten still has the names, the numbers and most of the words of the original. */
export function keepsWhatWasSaid(rewritten: MemoryText, original: MemoryText): boolean {
  const [text, statement] = [statementOf(rewritten), statementOf(original)]
  const words = new Set(wordsOf(text.toLowerCase()))
  return namesAndNumbers(statement).every((name) => words.has(name.toLowerCase())) && retells(original, text)
}

/** Whether a description still has words that a correction has removed from the text. */
export function repeatsWhatIsGone(description: string, before: string, after: string): boolean {
  const present = new Set(tellingWords(after))
  const gone = new Set(tellingWords(before).filter((word) => !present.has(word)))
  return tellingWords(description).some((word) => gone.has(word))
}

/** Returns the numbers, and the capitalised words that don't also occur in lower case. */
function namesAndNumbers(text: string): string[] {
  const words = new Set(wordsOf(text))
  const isName = (word: string) =>
    /^\p{Lu}./u.test(word) && !words.has(word.toLowerCase()) && tellingWords(word).length > 0
  return [...words].filter((word) => /^\d/.test(word) || isName(word))
}

/**
 * Returns the words that carry meaning. Single digits count too, although `terms` leaves them out: "at 9" names a time.
 */
function tellingWords(text: string): string[] {
  return [...terms(text), ...wordsOf(text).filter((word) => /^\d$/.test(word))]
}

/**
 * Returns the words that carry meaning, with each Chinese character on its own. Pairs of characters, as in
 * `tellingWords`, would make a small correction look large: one changed word changes three pairs.
 */
function singleWords(text: string): string[] {
  return [...tellingWords(text.replace(/\p{Script=Han}+/gu, ' ')), ...(text.match(/\p{Script=Han}/gu) ?? [])]
}

/** Splits a text into words. Each Chinese character counts as one, since Chinese has no spaces between words. */
export function wordsOf(text: string): string[] {
  return text.match(/\p{Script=Han}|[\p{L}\p{N}](?:(?!\p{Script=Han})[\p{L}\p{M}\p{N}])*/gu) ?? []
}
