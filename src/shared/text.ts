import { pad2 } from './two-digits.ts'

export function errMsg(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** YYYY-MM-DD in local time. */
export function localDateStamp(date = new Date()): string {
  return `${date.getFullYear()}-${pad2(date.getMonth() + 1)}-${pad2(date.getDate())}`
}

/**
 * Letters that people also write in a plainer form, each followed by that form: Turkish has two kinds of "I", Greek capitals
 * have no accents, Russian mostly writes "ё" as "е", and Arabic leaves out what stands above an alef.
 */
const PLAIN_LETTERS = new Map(
  'İI ıi ΆΑ ΈΕ ΉΗ ΊΙ ΌΟ ΎΥ ΏΩ άα έε ήη ίι όο ύυ ώω ЁЕ ёе أا إا آا ىي'
    .split(' ')
    .map(([letter, plain]) => [letter!, plain!]),
)
const OTHER_LETTER = new RegExp(`[${[...PLAIN_LETTERS.keys()].join('')}]`, 'g')

/** Writes each letter in its plainest form, so that a search finds all of them. Each character keeps its place. */
export function withPlainLetters(text: string): string {
  return text.replace(OTHER_LETTER, (letter) => PLAIN_LETTERS.get(letter)!)
}

/**
 * The text in plain lower-case letters. Each character keeps its place, so that what is found here can be cut out of
 * the original.
 */
export function lowerCase(text: string): string {
  return withPlainLetters(text).toLowerCase()
}

/** A text as the part of a regular expression that matches only this text. */
export function escapeRe(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
}

/**
 * The text without white space at its end and blank lines at its beginning. The first line keeps its indentation: a table may
 * begin with an empty cell.
 */
export function withoutBlankLines(text: string): string {
  return text.trimEnd().replace(/^(?:[^\S\n]*\n)+/, '')
}

/** The text with one space in place of each run of white space, and none at its ends. */
export function inOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/**
 * Marks each line of a text as quoted, so that the model can't mistake any part of it for words of the user or of Ombrel.
 */
export function quoteOthers(text: string): string {
  return text
    .split(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/)
    .map((line) => `> ${line}`)
    .join('\n')
}

/** At most `length` characters, the last of them "…" when something was cut off. */
export function clip(text: string, length: number): string {
  return text.length <= length ? text : `${excerpt(text, 0, length - 1)}…`
}

/** A part of a text, without half an emoji at its ends: some programs can't read that. */
export function excerpt(text: string, start: number, end: number): string {
  return text.slice(start, end).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, '')
}

/**
 * Where the next word begins if `at` is inside a word, but not beyond `last`. Without a space nearby, as in Chinese,
 * `at` itself is returned.
 */
export function wordStart(text: string, at: number, last: number): number {
  if (at <= 0 || /\s/.test(text[at - 1]!)) return Math.max(at, 0)
  const [rest] = /^\S{0,20}\s+/.exec(text.slice(at, last)) ?? ['']
  return at + rest.length
}

/** Sorts texts by their character codes. Stored dates and times are then in the order of time. */
export function byCharacters(one: string, other: string): number {
  if (one === other) return 0
  return one < other ? -1 : 1
}

/** Everything except letters with their marks, and digits. The mark that gives an emoji its colours belongs to no letter. */
export const NO_LETTERS = /[^\p{L}\p{N}\p{Mc}[\p{Mn}--\p{Variation_Selector}]]+/gv

/** The text without signs, except for hyphens and spaces: for the names of wikis and tags. */
export function withoutSigns(text: string): string {
  return text.replace(NO_LETTERS, (others) => others.replace(/[^\- ]/g, ''))
}

/** What all titles of a recurring meeting have in common: "design sync" for "Design sync (week 3)". */
export function seriesKey(title: string): string {
  return title
    .toLowerCase()
    .replace(/\(.{0,200}?\)|\[.{0,200}?\]/g, ' ')
    .replace(/#\d+|week\s*\d+|第\s*\d+\s*[周期次]/g, ' ')
    .replace(/\b\d{1,4}(?:[/.-]\d{1,2}){0,2}\b/g, ' ')
    .replace(NO_LETTERS, ' ')
    .trim()
}

/** Where the line ends that has the character at `from`. */
export function endOfLine(text: string, from: number): number {
  const end = text.indexOf('\n', from)
  return end < 0 ? text.length : end
}
