// Whether a text still says what another one said, as far as words tell. A model may be wrong, slow or away: nothing that was
// remembered is lost to its answer.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { particularsLeftOut } from '../../shared/words/particulars.ts'
import { terms } from '../../shared/words/terms.ts'

export type MemoryText = Pick<MemoryEntry, 'description' | 'body'>

export const textOf = ({ description, body }: MemoryText) => `${description}\n${body}`
/** The description only repeats it. */
export const statementOf = ({ description, body }: MemoryText) => body || description

/** Whether one has every word that says something in the other. */
export function saysAllOf(one: MemoryText, other: MemoryText): boolean {
  const words = tellingWords(textOf(other))
  return words.length > 0 && partKept(textOf(one), words) === 1
}

/** How many of these words a text has, from 0 to 1. */
function partKept(text: string, words: string[], wordsIn = tellingWords): number {
  const present = new Set(wordsIn(text))
  return words.length === 0 ? 1 : words.filter((word) => present.has(word)).length / words.length
}

/** Whether a model that wrote a text anew left in it what was said: the names, the numbers and most of the words. */
export function keepsWhatWasSaid(rewritten: MemoryText, original: MemoryText): boolean {
  const [text, statement] = [statementOf(rewritten), statementOf(original)]
  const words = new Set(wordsOf(text.toLowerCase()))
  const areNamesKept =
    namesAndNumbers(statement).every((name) => words.has(name.toLowerCase())) &&
    particularsLeftOut(statement, text).length === 0
  return areNamesKept && partKept(text, singleWords(statement), singleWords) >= 0.5
}

/** Whether a text that was made of two memories can take the place of both. */
export function joinsBoth(merged: MemoryText, older: MemoryText, newer: MemoryText): boolean {
  const text = statementOf(merged)
  const known = new Set(singleWords(textOf(older)))
  const news = singleWords(statementOf(newer)).filter((word) => !known.has(word))
  // What the newer one contradicts is gone, so the older one is never whole.
  const isOlderKept = partKept(text, singleWords(statementOf(older)), singleWords) >= 0.5
  return isOlderKept && keepsWhatWasSaid(merged, newer) && partKept(text, news, singleWords) >= 0.5
}

/** Whether a description has words that a change took out of the text. */
export function repeatsWhatIsGone(description: string, before: string, after: string): boolean {
  const present = new Set(tellingWords(after))
  const gone = new Set(tellingWords(before).filter((word) => !present.has(word)))
  return tellingWords(description).some((word) => gone.has(word))
}

/** A word that also stands there in small letters is no name. */
function namesAndNumbers(text: string): string[] {
  const words = new Set(wordsOf(text))
  const isName = (word: string) =>
    /^\p{Lu}./u.test(word) && !words.has(word.toLowerCase()) && tellingWords(word).length > 0
  return [...words].filter((word) => /^\d/.test(word) || isName(word))
}

/** Terms have two characters, but "at 9" names a time. */
function tellingWords(text: string): string[] {
  return [...terms(text), ...wordsOf(text).filter((word) => /^\d$/.test(word))]
}

/** Say nothing by themselves, or only that something has changed. */
const EMPTY_CHARACTERS =
  /^[的了是我你他她它在和有就都也把被这這那很会會要到改成变變换換为為已经經现現从從更正不再]$/

/**
 * The same with each Chinese character by itself, for how much of a text is kept: with pairs, one word that was corrected
 * takes three of them along.
 */
function singleWords(text: string): string[] {
  const characters = text.match(/\p{Script=Han}/gu) ?? []
  return [
    ...tellingWords(text.replace(/\p{Script=Han}+/gu, ' ')),
    ...characters.filter((character) => !EMPTY_CHARACTERS.test(character)),
  ]
}

/** Chinese has no blanks between words: each character counts as one. */
export function wordsOf(text: string): string[] {
  return text.match(/\p{Script=Han}|[\p{L}\p{N}](?:(?!\p{Script=Han})[\p{L}\p{M}\p{N}])*/gu) ?? []
}
