import { lowerCase } from '../text.ts'
import { EAST_ASIAN } from './east-asian.ts'

const EAST_ASIAN_CHARACTER = new RegExp(`[${EAST_ASIAN}]`)

/** Whether it makes sense to search for this text. A single letter is found everywhere, but 税 is a word. */
export function isSearchable(typed: string): boolean {
  const query = typed.trim()
  return query.length > 1 || EAST_ASIAN_CHARACTER.test(query)
}

/** The letters of European languages that have marks, each with its plain form. */
const PLAIN_FORMS = new Map(
  Array.from(
    'àáâãäåçèéêëìíîïñòóôõöøùúûüýÿāăąćĉċčďēĕėęěĝğġģĥĩīĭįĵķĺļľłńņňōŏőŕŗřśŝşšţťũūŭůűųŵŷźżž',
    (letter) => [letter, { ø: 'o', ł: 'l' }[letter] ?? letter.normalize('NFD')[0]!],
  ),
)
const MARKED_LETTER = new RegExp(`[${[...PLAIN_FORMS.keys()].join('')}]`, 'g')

/**
 * The text as searches compare it: in lower case and without the marks of letters, since many people type "Muller" for "Müller". Each
 * character keeps its place.
 */
export function asSearched(text: string): string {
  return lowerCase(text).replace(MARKED_LETTER, (letter) => PLAIN_FORMS.get(letter)!)
}

/** Arabic and Hebrew are missing here, since they write "the" and "and" together with the next word. */
const LETTER_OF_SPACED_WORD = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{M}\p{N}]/u

/**
 * Returns the first place where a text has what was searched for, or -1. "lid" isn't found in "slides", only where a word begins.
 * `sought` must be as `asSearched` returns it.
 */
export function placeOfSought(written: string, sought: string): number {
  const text = asSearched(written)
  const isWithinWord = (at: number) =>
    [text[at - 1], text[at]].every((letter = '') => LETTER_OF_SPACED_WORD.test(letter))
  let at = text.indexOf(sought)
  while (at > 0 && isWithinWord(at)) at = text.indexOf(sought, at + 1)
  return at
}
