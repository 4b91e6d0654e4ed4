// Pages are Markdown, and most documents are not. Their marks must not format anything, so that "5*3*2" stays "5*3*2".

import { extOf, formatOf } from '../../shared/documents.ts'
import type { CaptureVia } from '../../shared/knowledge/capture-vias.ts'
import { escapeMarkdown } from '../chat/escape-markdown.ts'
import type { ExtractedSource } from './extract-text.ts'

/** Texts from these places may be plain. All others were written as Markdown, by Ombrel or by a model. */
const MAYBE_PLAIN: CaptureVia[] = ['pasted', 'clipboard', 'snap']
/** Separates a text from the note that says where it comes from. */
const NOTE = '\n\n---\n'

/** Returns Markdown that shows the text of a document as the document has it. */
export function asMarkdown({ text, sourceLabel, converter }: ExtractedSource, via: CaptureVia): string {
  if (via !== 'file') {
    if (!MAYBE_PLAIN.includes(via) || MARKDOWN.test(text)) return text
    const end = via === 'pasted' ? -1 : text.lastIndexOf(NOTE)
    return end < 0 ? plain(text) : plain(text.slice(0, end)) + text.slice(end)
  }
  const format = formatOf(sourceLabel)
  if (converter || format?.written === 'markdown') return text
  if (format?.written === 'code') return codeBlock(text, extOf(sourceLabel))
  // Our own readers mark the slides, the sheets and the lists of these formats.
  const isMarked = ['pptx', 'xlsx', 'html'].includes(format?.reader ?? '')
  return plain(text, isMarked ? /^(?:## |- )/ : undefined)
}

/** Marks that hardly anybody writes in a text that isn't Markdown. Program code has "2**3", "f(**a, **b)" and "a[0](x)". */
const MARKDOWN =
  /^#{1,6} \S|^(?:```|~~~)|^\|? ?:?-{3,}:? ?\||^[-*] \[[ x]\] |(?<![\w)\]*])\*{2,3}(?=[^\s*])[^*\n]*[^\s*]\*\*|(?<![\w)\]])\[[^[\]\n]+\]\(\S|\[\[[^[\]\n]+\]\]/m

function plain(text: string, kept?: RegExp): string {
  const lines = text.split('\n').map((line) => {
    const [mark = ''] = kept?.exec(line) ?? []
    const escaped = escapeMarkdown(line.slice(mark.length))
    return mark + escaped.replace(ADDRESS, asLink).replace(SPECIAL_NAME, '`__$1__`')
  })
  return lines.join('\n')
}

const ESCAPED = /\\([!-/:-@[-`{-~])/g

/** An address after `escapeMarkdown`. */
const ADDRESS = /https?:\\\/\\\/(?:\\[!-;=?-_a-~]|[!-;=?-[\]-_a-~])+/g

/** Addresses stay links, unlike in the chat. */
function asLink(escaped: string): string {
  const address = escaped.replace(ESCAPED, '$1')
  if (address.length === escaped.length - 2) return address
  // Begins only where a row of marks begins: a long row inside the address would otherwise be read again from each mark.
  const [end] = /(?<![^\w/#=&~-])[^\w/#=&~-]*$/.exec(address)!
  return `<${address.slice(0, address.length - end.length)}>${end.replace(/./g, '\\$&')}`
}

/** A name such as "__init__" after `escapeMarkdown`. It becomes code, since no search finds it with backslashes in it. */
const SPECIAL_NAME = /\\_\\_([\p{L}\p{N}]+(?:_[\p{L}\p{N}]+)*)\\_\\_/gu

function codeBlock(text: string, language: string): string {
  const longest = Math.max(2, ...(text.match(/`{3,}/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  return `${fence}${language}\n${text}\n${fence}`
}
