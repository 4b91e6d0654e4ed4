// What words alone tell about two memories. A model may be wrong, slow or away: nothing that was remembered is lost to its
// answer, and two people never share a memory.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { terms } from '../../shared/terms.ts'
import { mentionsName } from '../../shared/text.ts'
import { isNameWithin } from './likeness.ts'

export type Said = Pick<MemoryEntry, 'description' | 'body'>

const textOf = ({ description, body }: Said) => `${description}\n${body}`
/** The description only repeats it. */
const statementOf = ({ description, body }: Said) => body || description

/** Whether one has every word that says something in the other. */
export function saysAllOf(one: Said, other: Said): boolean {
  const words = tellingWords(textOf(other))
  return words.length > 0 && partKept(textOf(one), words) === 1
}

/** How many of these words a text has, from 0 to 1. */
function partKept(text: string, words: string[]): number {
  const present = new Set(tellingWords(text))
  return words.length === 0 ? 1 : words.filter((word) => present.has(word)).length / words.length
}

/** Whether a model that wrote a text anew left in it what was said: the names, the numbers and most of the words. */
export function keepsWhatWasSaid(rewritten: Said, original: Said): boolean {
  const [text, statement] = [statementOf(rewritten), statementOf(original)]
  const words = new Set(wordsOf(text.toLowerCase()))
  const areNamesKept = namesAndNumbers(statement).every((name) => words.has(name.toLowerCase()))
  return areNamesKept && partKept(text, tellingWords(statement)) >= 0.5
}

/** Whether a text that was made of two memories can take the place of both. */
export function joinsBoth(merged: Said, older: Said, newer: Said): boolean {
  const text = statementOf(merged)
  const known = new Set(tellingWords(textOf(older)))
  const news = tellingWords(statementOf(newer)).filter((word) => !known.has(word))
  // What the newer one contradicts is gone, so the older one is never whole.
  const isOlderKept = partKept(text, tellingWords(statementOf(older))) >= 0.5
  return isOlderKept && keepsWhatWasSaid(merged, newer) && partKept(text, news) >= 0.5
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

const NO_TERM = /^\d$|[^a-z\d\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** Terms are Latin and East Asian only and have two characters: a text in Russian says something too, and "at 9" a time. */
function tellingWords(text: string): string[] {
  const others = wordsOf(text.toLowerCase()).filter((word) => NO_TERM.test(word))
  return [...terms(text), ...others]
}

/** Chinese has no blanks between words: each character counts as one. */
function wordsOf(text: string): string[] {
  return text.match(/\p{Script=Han}|(?:(?!\p{Script=Han})[\p{L}\p{N}])+/gu) ?? []
}

/** Whether they are about two people, as far as that shows. */
export function areOfOthers(one: MemoryEntry, other: MemoryEntry): boolean {
  const arePeople = one.type === 'person' && other.type === 'person'
  return (
    (arePeople && !isNameWithin(one.name, other.name)) ||
    nameOthers(one.people, other.people) ||
    haveNamesakes(textOf(one), textOf(other)) ||
    differInSubject(statementOf(one), statementOf(other))
  )
}

/** Both say whom they are about, and have nobody in common. "Ann" may be "Ann Lee". */
function nameOthers(people: string[] = [], others: string[] = []): boolean {
  const isSame = (one: string, other: string) => mentionsName(one, other) || mentionsName(other, one)
  const isShared = people.some((one) => others.some((other) => isSame(one, other)))
  return people.length > 0 && others.length > 0 && !isShared
}

const FULL_NAME = /(?<!\p{L})\p{Lu}\p{L}+ \p{Lu}\p{L}+(?!\p{L})/gu

/** "Ann Lee" and "Bob Lee" are two people. */
function haveNamesakes(one: string, other: string): boolean {
  const names = new Set<string>(one.match(FULL_NAME))
  const others = new Set<string>(other.match(FULL_NAME))
  const onlyThere = new Set([...others].filter((name) => !names.has(name)).map(familyName))
  return [...names].some((name) => !others.has(name) && onlyThere.has(familyName(name)))
}

function familyName(name: string): string {
  return name.split(' ')[1]!
}

/** "Tom is allergic to nuts" says of somebody else what "Mara is allergic to nuts" says. */
function differInSubject(one: string, other: string): boolean {
  const [words, others] = [one, other].map((text) => wordsOf(text.toLowerCase())) as [string[], string[]]
  // The first word may be a name that both have.
  const isOtherBegin = words.slice(0, 2).join(' ') !== others.slice(0, 2).join(' ')
  let shared = 0
  while (shared < words.length && words.at(-1 - shared) === others.at(-1 - shared)) shared++
  const length = Math.max(words.length, others.length)
  return isOtherBegin && shared < Math.min(words.length, others.length) && shared >= length / 2
}
