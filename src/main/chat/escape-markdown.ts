// Other people's words, such as the title of a meeting, must not format, hide or link anything in the chat.

/** Each character that would have a meaning in Markdown where it stands. */
const MARKS = [
  /[\\`*[\]<]/,
  /~(?=~)/,
  // The beginning of an HTML comment, or the end of one that began in the text above.
  /!(?=--)|(?<=--)>/,
  // An HTML entity, such as "&amp;".
  /&(?=#?\w+;)/,
  // The slashes of a web address, which would become a link.
  /(?<=:\/?)\//,
  /(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/u,
  // Headings, lists, tables and rules begin a line.
  /^[!-/:-@\]-`{-~]|(?<=^\d+)[.)]/,
]
const ANY_MARK = new RegExp(MARKS.map(({ source }) => source).join('|'), 'gu')

/** Returns Markdown that is displayed as exactly this line, with its indentation. */
export function escapeMarkdown(line: string): string {
  const text = line.trimEnd().replaceAll('\t', '    ')
  const words = text.trimStart()
  return wide(text.length - words.length) + words.replace(ANY_MARK, '\\$&').replace(/ (?= )/g, wide(1))
}

/** Markdown drops ordinary spaces at the beginning of a line, and a browser shows several of them as one. */
const wide = (spaces: number) => '\u2002'.repeat(spaces)
