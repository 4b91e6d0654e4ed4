import { isPartOfWords } from './words/word-edges.ts'

export function errMsg(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

export function pad2(value: number): string {
  return String(value).padStart(2, '0')
}

/** YYYY-MM-DD in local time. */
export function localDateStamp(date = new Date()): string {
  return `${date.getFullYear()}-${pad2(date.getMonth() + 1)}-${pad2(date.getDate())}`
}

/** When a calendar event starts; null when its text is no date. */
export function eventLocalDate(start: string): Date | null {
  const text = start.trim()
  // A bare date would be read as midnight in UTC, which is the day before in America.
  const date = new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00` : text)
  return Number.isNaN(date.getTime()) ? null : date
}

/**
 * Letters for which people write others too: Turkish has two of "I", Greek capitals have no accents, Russian mostly writes
 * "ё" as "е", and Arabic leaves out what stands above an alef.
 */
const PLAIN_LETTERS = new Map(
  'İI ıi ΆΑ ΈΕ ΉΗ ΊΙ ΌΟ ΎΥ ΏΩ άα έε ήη ίι όο ύυ ώω ЁЕ ёе أا إا آا ىي'
    .split(' ')
    .map(([letter, plain]) => [letter!, plain!]),
)
const OTHER_LETTER = new RegExp(`[${[...PLAIN_LETTERS.keys()].join('')}]`, 'g')

/** The text for a search that looks at no case. Each character keeps its place. */
export function withPlainLetters(text: string): string {
  return text.replace(OTHER_LETTER, (letter) => PLAIN_LETTERS.get(letter)!)
}

/** As many characters as before, so that places in the one are places in the other. */
export function lowerCase(text: string): string {
  return withPlainLetters(text).toLowerCase()
}

/** Whether a text names a person or a thing: as a whole word, where words have an end. */
export function mentionsName(text: string, name: string): boolean {
  return namedIn(text)(name)
}

/** The same for who seeks many names in one text, which may be long. */
export function namedIn(text: string): (name: string) => boolean {
  const searched = comparable(text)
  return (name) => {
    const sought = comparable(name.trim())
    // Most texts name none of the many people whom they are searched for, and a pattern takes long to make.
    if (sought.length < 2 || !searched.includes(sought)) return false
    const places = searched.matchAll(new RegExp(asWord(sought), 'gv'))
    return [...places].some(({ index }) => !isPartOfWords(searched, sought, index))
  }
}

/** Macs write "é" in two characters, and most keyboards have but one apostrophe. */
function comparable(text: string): string {
  return lowerCase(text.normalize('NFC')).replaceAll('’', "'")
}

/** A text as the part of a regular expression that matches only this text. */
export function escapeRe(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
}

/** With one blank for each run of white space, and none at the ends. */
export function inOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** At most `length` characters, the last of them "…" when something was cut off. */
export function clip(text: string, length: number): string {
  return text.length <= length ? text : `${excerpt(text, 0, length - 1)}…`
}

/** A part of a text, without the halves of emoji that were cut at its ends: not every program reads those. */
export function excerpt(text: string, start: number, end: number): string {
  return text.slice(start, end).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, '')
}

/** Where the next word begins when `at` lies within one, but not beyond `last`. Chinese words have no such beginning. */
export function wordStart(text: string, at: number, last: number): number {
  if (at <= 0 || /\s/.test(text[at - 1]!)) return Math.max(at, 0)
  const [rest] = /^\S{0,20}\s+/.exec(text.slice(at, last)) ?? ['']
  return at + rest.length
}

/** Sorts by the characters themselves, which is by time for dates and times as they are stored. */
export function byCharacters(one: string, other: string): number {
  if (one === other) return 0
  return one < other ? -1 : 1
}

/** All but letters, with their marks, and digits. The mark that gives an emoji its colours belongs to no letter. */
export const NO_LETTERS = /[^\p{L}\p{N}\p{Mc}[\p{Mn}--\p{Variation_Selector}]]+/gv

/** Without the signs in it, except for hyphens and blanks: for the names of wikis and tags. */
export function withoutSigns(text: string): string {
  return text.replace(NO_LETTERS, (others) => others.replace(/[^\- ]/g, ''))
}

/** What the titles of a recurring meeting have in common: "Design sync (week 3)" gives "design sync". */
export function seriesKey(title: string): string {
  return title
    .toLowerCase()
    .replace(/\(.{0,200}?\)|\[.{0,200}?\]/g, ' ')
    .replace(/#\d+|week\s*\d+|第\s*\d+\s*[周期次]/g, ' ')
    .replace(/\b\d{1,4}(?:[/.-]\d{1,2}){0,2}\b/g, ' ')
    .replace(NO_LETTERS, ' ')
    .trim()
}

/** Scripts in which the next word, or an ending, stands right after a name. */
export const WRITTEN_ON =
  '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}\\p{Script=Thai}\\p{Script=Lao}\\p{Script=Khmer}\\p{Script=Myanmar}'

/**
 * The letters, with their marks, and digits that make a name part of a longer word, for a class of a regular expression with
 * the flag "v". Where one writes on right after a name, a letter says nothing.
 */
export const WORD_CHARACTER = `[[\\p{L}\\p{M}\\p{N}]--[${WRITTEN_ON}]]`

/** The part of a regular expression with the flag "v" that finds a text where it is no part of a longer word. */
function asWord(text: string): string {
  return `${wordBegins(text, WORD_CHARACTER)}(?:${escapeRe(text)})(?!${WORD_CHARACTER})`
}

/**
 * What has to stand before a word, as a part of a regular expression: no `character` of another one. Arabic writes "and",
 * "to" and "with" right before a name, as a letter each.
 */
export function wordBegins(word: string, character: string): string {
  const isArabic = /^\p{Script=Arabic}{3}/u.test(word)
  return isArabic ? `(?<=(?<!${character})[وفبكل]{0,2})` : `(?<!${character})`
}
