// What words alone tell about two memories. A model may be wrong, slow or away: nothing that was remembered is lost to its
// answer, and two people never share a memory.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { terms } from '../../shared/terms.ts'
import { isNameWithin } from './likeness.ts'

export type Said = Pick<MemoryEntry, 'description' | 'body'>

const textOf = ({ description, body }: Said) => `${description}\n${body}`

/** Whether one has every word that says something in the other. */
export function saysAllOf(one: Said, other: Said): boolean {
  return partKept(one, other) === 1
}

/** From 0 to 1. */
function partKept(text: Said, original: Said): number {
  const present = new Set(terms(textOf(text)))
  const words = [...new Set(terms(textOf(original)))]
  return words.length && words.filter((word) => present.has(word)).length / words.length
}

/** Whether a model that wrote a text anew left in it what was said: the names, the numbers and most of the words. */
export function keepsWhatWasSaid(rewritten: Said, original: Said): boolean {
  const words = new Set(wordsOf(textOf(rewritten).toLowerCase()))
  const isKept = namesAndNumbers(textOf(original)).every((name) => words.has(name.toLowerCase()))
  return isKept && partKept(rewritten, original) >= 0.5
}

/** Whether a text that was made of two memories can take the place of both. */
export function joinsBoth(merged: Said, older: Said, newer: Said): boolean {
  // What the newer one contradicts is gone, so the older one is never whole.
  return keepsWhatWasSaid(merged, newer) && partKept(merged, older) >= 0.5
}

/** A word that also stands there in small letters is no name. */
function namesAndNumbers(text: string): string[] {
  const words = new Set(wordsOf(text))
  return [...words].filter(
    (word) => /^(?:\p{Lu}.|\d)/u.test(word) && !words.has(word.toLowerCase()) && terms(word).length > 0,
  )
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
    haveNamesakes(textOf(one), textOf(other)) ||
    differInSubject(one.body || one.description, other.body || other.description)
  )
}

const FULL_NAME = /(?<!\p{L})\p{Lu}\p{L}+ \p{Lu}\p{L}+(?!\p{L})/gu

/** "Ann Lee" and "Bob Lee" are two people. */
function haveNamesakes(one: string, other: string): boolean {
  const names: string[] = one.match(FULL_NAME) ?? []
  const others: string[] = other.match(FULL_NAME) ?? []
  const onlyThere = others.filter((name) => !names.includes(name)).map(familyName)
  return names.some((name) => !others.includes(name) && onlyThere.includes(familyName(name)))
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
