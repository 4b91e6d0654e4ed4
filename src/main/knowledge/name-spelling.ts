import { escapeRe } from '../../shared/text.ts'
import { editDistance } from '../../shared/words/edit-distance.ts'
import { isPartOfWords, WORD_CHARACTER } from '../../shared/words/word-edges.ts'

/**
 * Whether two names differ only in case, spaces and hyphens, as "Ann Lee" and "annlee" do. Then they are surely the
 * same.
 */
export function hasSameLetters(one: string, other: string): boolean {
  const letters = partsOf(one).join('')
  return letters !== '' && letters === partsOf(other).join('')
}

/**
 * Whether two names are probably spellings of the same name, and not the names of two people. Full names are compared part by
 * part: Lena and Jonas Hofmann have most of their letters in common. A first name alone may be anybody's, so "Tom" is no
 * spelling of "Tom Lee".
 */
export function isSpellingFix(one: string, other: string): boolean {
  if (hasSameLetters(one, other)) return true
  const [fewer = [], more = []] = [partsOf(one), partsOf(other)].sort((a, b) => a.length - b.length)
  if (fewer.length < more.length) return fewer.length > 1 && more.join('').includes(fewer.join(''))
  return fewer.length > 0 && fewer.every((part, at) => isNear(part, more[at]!))
}

function partsOf(name: string): string[] {
  return name
    .toLowerCase()
    .split(/[\s._'’-]+/)
    .filter((part) => part)
}

/** The share of letters that speech recognition may have got wrong: one of three, but not one of two, as in 王明 and 李明. */
const WRONG_SHARE = 0.34

function isNear(one: string, other: string): boolean {
  if (one.includes(other) || other.includes(one)) return true
  return editDistance(one, other) <= WRONG_SHARE * Math.max(one.length, other.length)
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
