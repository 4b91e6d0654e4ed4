// Finds out whether two memories are about two different people. Such memories are never merged, whatever a model says.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { mentionsName } from '../../shared/words/mentions.ts'
import { statementOf, textOf, wordsOf } from './kept-words.ts'

export function areAboutTwoPeople(one: MemoryEntry, other: MemoryEntry): boolean {
  const arePeople = one.type === 'person' && other.type === 'person'
  return (
    (arePeople && !mayNameOnePerson(one.name, other.name)) ||
    haveOtherPeople(one.people, other.people) ||
    haveNamesakes(textOf(one), textOf(other)) ||
    differInSubject(statementOf(one), statementOf(other))
  )
}

/**
 * Whether two names of memories may mean one person: "ann-lee" and "colleague-ann-lee" do, "ann-lee" and "bob-lee"
 * don't.
 */
export function mayNameOnePerson(one: string, other: string): boolean {
  const [words, others] = [one.split('-'), other.split('-')]
  return words.every((word) => others.includes(word)) || others.every((word) => words.includes(word))
}

/** Whether both lists name people, but nobody in common. "Ann" and "Ann Lee" count as one person. */
function haveOtherPeople(people: string[] = [], others: string[] = []): boolean {
  const isSame = (one: string, other: string) => mentionsName(one, other) || mentionsName(other, one)
  const isShared = people.some((one) => others.some((other) => isSame(one, other)))
  return people.length > 0 && others.length > 0 && !isShared
}

const FULL_NAME = /(?<!\p{L})\p{Lu}\p{L}+ \p{Lu}\p{L}+(?!\p{L})/gu

/** Whether two texts name different people with the same family name, such as "Ann Lee" and "Bob Lee". */
function haveNamesakes(one: string, other: string): boolean {
  const names = new Set<string>(one.match(FULL_NAME))
  const others = new Set<string>(other.match(FULL_NAME))
  const onlyThere = new Set([...others].filter((name) => !names.has(name)).map(familyName))
  return [...names].some((name) => !others.has(name) && onlyThere.has(familyName(name)))
}

function familyName(name: string): string {
  return name.split(' ')[1]!
}

/**
 * Whether two sentences only differ at their beginning, as "Tom is allergic to nuts" and "Mara is allergic to nuts" do.
 */
function differInSubject(one: string, other: string): boolean {
  const [words, others] = [one, other].map((text) => wordsOf(text.toLowerCase())) as [string[], string[]]
  // Two words are compared, since the first may be a first name that both share.
  const beginDifferently = words.slice(0, 2).join(' ') !== others.slice(0, 2).join(' ')
  let sharedAtEnd = 0
  while (sharedAtEnd < words.length && words.at(-1 - sharedAtEnd) === others.at(-1 - sharedAtEnd))
    sharedAtEnd++
  const [shorter, longer] = [words.length, others.length].sort((a, b) => a - b) as [number, number]
  return beginDifferently && sharedAtEnd < shorter && sharedAtEnd >= longer / 2
}
