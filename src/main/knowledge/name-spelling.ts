import { escapeRe, WORD_CHARACTER } from '../../shared/text.ts'
import { isPartOfWords } from '../../shared/words/word-edges.ts'
import { partsOf, soundsOf } from './name-sound.ts'

/** Surely one name: it differs only in where its parts are divided. */
export function hasSameLetters(one: string, other: string): boolean {
  return areSame(partsOf(one), partsOf(other))
}

function areSame(one: string[], other: string[]): boolean {
  return one.length > 0 && one.join('') === other.join('')
}

/** Whether two names may well be spellings of one, rather than the names of two people. */
export function isSpellingFix(one: string, other: string): boolean {
  return (
    hasSameLetters(one, other) ||
    areSame(soundsOf(one), soundsOf(other)) ||
    isNearInChinese(one, other) ||
    isNear(partsOf(one), partsOf(other)) ||
    isNear(soundsOf(one), soundsOf(other))
  )
}

/** One character differs. A name of two has too few to tell. */
function isNearInChinese(one: string, other: string): boolean {
  const areLong = [one, other].every((name) => /^\p{Script=Han}{3,}$/u.test(name))
  const [a, b] = [[...one], [...other]]
  return areLong && a.length === b.length && a.filter((character, at) => character !== b[at]).length === 1
}

/** A part was added to a full name, or a letter is missing in one of the parts. */
function isNear(one: string[], other: string[]): boolean {
  if (one.length > other.length) return isNear(other, one)
  if (one.length < other.length) {
    const [first, last] = [other.slice(0, one.length), other.slice(-one.length)]
    return one.length > 1 && [first, last].some((parts) => parts.join(' ') === one.join(' '))
  }
  const differing = one.flatMap((part, at) => (part === other[at] ? [] : [[part, other[at]!] as const]))
  return differing.length === 1 && differing.every(([a, b]) => lacksLetter(a, b) || lacksLetter(b, a))
}

const FEWEST_LETTERS = 4

/** With a vowel at its end, after a consonant, a name is another one: "Paul" and "Paula", "Marc" and "Marco". */
function lacksLetter(part: string, full: string): boolean {
  if (part.length < FEWEST_LETTERS || full.length !== part.length + 1) return false
  const at = [...part].findIndex((letter, position) => letter !== full[position])
  return at < 0 ? !/[^aeiouy][aeo]$/.test(full) : full.slice(at + 1) === part.slice(at)
}

/**
 * Replaces a name wherever it stands by itself: "Ann" in "Ann's plan", not in "Annual", and not in the names of `others`,
 * such as "Ann Chen". Where the new name stands already it stays: "Ann Lee" must not become "Ann Lee Lee".
 */
export function replaceName(text: string, from: string, to: string, others: string[] = []): string {
  if (!text.includes(from)) return text
  // At one place several may begin: then the longest one is meant.
  const names = [from, to, ...others].sort((one, other) => other.length - one.length)
  const any = new RegExp(
    `(?<!${WORD_CHARACTER})(?:${names.map(escapeRe).join('|')})(?!${WORD_CHARACTER})`,
    'gv',
  )
  return text.replace(any, (name, at: number) =>
    name === from && !isPartOfWords(text, name, at) ? to : name,
  )
}
