// Finds out whether a text mentions one certain name. To look for all known people and projects, use names-in-text.ts.

import { escapeRe, lowerCase } from '../text.ts'
import { isPartOfWords, WORD_CHARACTER, wordBegins } from './word-edges.ts'

/** Whether a text names a person or a thing. In scripts with spaces between words, only whole words count. */
export function mentionsName(text: string, name: string): boolean {
  return namedIn(text)(name)
}

/** Returns a function that tells whether the text contains a name. Use it to look for many names in one long text. */
export function namedIn(text: string): (name: string) => boolean {
  const searched = comparable(text)
  return (name) => {
    const sought = comparable(name.trim())
    // Most texts name none of the many people that are looked for, and compiling a pattern takes long.
    if (sought.length < 2 || !searched.includes(sought)) return false
    const places = searched.matchAll(new RegExp(asWord(sought), 'gv'))
    return [...places].some(({ index }) => !isPartOfWords(searched, sought, index))
  }
}

/** Some texts have "é" as two characters, as Macs write it, and there are two kinds of apostrophe. */
function comparable(text: string): string {
  return lowerCase(text.normalize('NFC')).replaceAll('’', "'")
}

/** A part of a regular expression with the flag "v" that finds the text unless it is part of a longer word. */
function asWord(text: string): string {
  return `${wordBegins(text, WORD_CHARACTER)}(?:${escapeRe(text)})(?!${WORD_CHARACTER})`
}
