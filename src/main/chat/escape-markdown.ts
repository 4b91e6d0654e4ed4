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

/** Returns Markdown that is displayed as exactly this line. */
export function escapeMarkdown(line: string): string {
  return line.trim().replace(ANY_MARK, '\\$&')
}
