// Whether two memories are about two people: those never become one, whatever a model says.

import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { mentionsName } from '../../shared/text.ts'
import { statementOf, textOf, wordsOf } from './kept-words.ts'

export function areAboutTwoPeople(one: MemoryEntry, other: MemoryEntry): boolean {
  const arePeople = one.type === 'person' && other.type === 'person'
  return (
    (arePeople && !mayNameOnePerson(one.name, other.name)) ||
    nameOthers(one.people, other.people) ||
    haveNamesakes(textOf(one), textOf(other)) ||
    differInSubject(statementOf(one), statementOf(other))
  )
}

/** Whether two names of memories may mean one person: "ann-lee" and "colleague-ann-lee" do, "ann-lee" and "bob-lee" don't. */
export function mayNameOnePerson(one: string, other: string): boolean {
  const [words, others] = [one.split('-'), other.split('-')]
  return words.every((word) => others.includes(word)) || others.every((word) => words.includes(word))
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
