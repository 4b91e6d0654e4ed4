import { escapeRe } from '../../shared/text.ts'
import { isPartOfWords, WORD_CHARACTER } from '../../shared/words/word-edges.ts'
import { partsOf, soundsOf } from './name-sound.ts'

/**
 * Whether two names differ only in case, spaces and hyphens, as "Ann Lee" and "annlee" do. Then they are surely the
 * same.
 */
export function hasSameLetters(one: string, other: string): boolean {
  return areSame(partsOf(one), partsOf(other))
}

function areSame(one: string[], other: string[]): boolean {
  return one.length > 0 && one.join('') === other.join('')
}

/** Whether two names are probably spellings of the same name, and not the names of two people. */
export function isSpellingFix(one: string, other: string): boolean {
  return (
    hasSameLetters(one, other) ||
    areSame(soundsOf(one), soundsOf(other)) ||
    isNearInChinese(one, other) ||
    isNear(partsOf(one), partsOf(other)) ||
    isNear(soundsOf(one), soundsOf(other))
  )
}

/** Whether two Chinese names differ in one character. Names of two characters are too short to tell. */
function isNearInChinese(one: string, other: string): boolean {
  const areLong = [one, other].every((name) => /^\p{Script=Han}{3,}$/u.test(name))
  const [a, b] = [[...one], [...other]]
  return areLong && a.length === b.length && a.filter((character, at) => character !== b[at]).length === 1
}

/**
 * Whether a full name has one more part than another, or one of its parts has one more letter. `one` and `other` are
 * the parts.
 */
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

/**
 * Whether `part` is `full` with one letter missing. A vowel at the end doesn't count, since it makes another name:
 * "Paul" and "Paula", "Marc" and "Marco".
 */
function lacksLetter(part: string, full: string): boolean {
  if (part.length < FEWEST_LETTERS || full.length !== part.length + 1) return false
  const at = [...part].findIndex((letter, position) => letter !== full[position])
  return at < 0 ? !/[^aeiouy][aeo]$/.test(full) : full.slice(at + 1) === part.slice(at)
}

/**
 * Replaces a name wherever it is a word of its own: "Ann" in "Ann's plan", but not in "Annual", and not in the names of
 * `others`, such as "Ann Chen". The new name isn't replaced again, so that "Ann Lee" doesn't become "Ann Lee Lee".
 */
export function replaceName(text: string, from: string, to: string, others: string[] = []): string {
  if (!text.includes(from)) return text
  // The longest names come first, since the expression takes the first that fits.
  const names = [from, to, ...others].sort((one, other) => other.length - one.length)
  const any = new RegExp(
    `(?<!${WORD_CHARACTER})(?:${names.map(escapeRe).join('|')})(?!${WORD_CHARACTER})`,
    'gv',
  )
  return text.replace(any, (name, at: number) =>
    name === from && !isPartOfWords(text, name, at) ? to : name,
  )
}
