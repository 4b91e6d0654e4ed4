// What of a Markdown text is prose: neither code nor a link or an address.

import { escapeRe, WORD_CHARACTER } from './text.ts'

const CODE = '```[\\s\\S]*?```|`[^`\\n]+`'
/** One that has no end, because it is still being written, goes on to the end of its line. */
const LINK = '\\[\\[[^[\\]\\n]+\\]\\]|\\[[^[\\]\\n]*\\]\\([^)\\n]*\\)?'

type Change = (prose: string) => string

export function changeProse(markdown: string, change: Change): string {
  return changeOthers(markdown, `${CODE}|${LINK}`, change)
}

/** Changes links too. */
export function changeOutsideCode(markdown: string, change: Change): string {
  return changeOthers(markdown, CODE, change)
}

function changeOthers(markdown: string, kept: string, change: Change): string {
  return markdown
    .split(new RegExp(`(${kept})`))
    .map((piece, index) => (index % 2 === 0 ? change(piece) : piece))
    .join('')
}

/** Finds a name that is no part of a longer word, of a path or of an address. */
export function standalone(name: string): RegExp {
  const before = `(?<![${WORD_CHARACTER}\\[\\/.:#@_\\-])`
  const after = `(?![${WORD_CHARACTER}\\/_\\-]|\\]\\(|\\.${WORD_CHARACTER})`
  return new RegExp(before + escapeRe(name) + after, 'v')
}
