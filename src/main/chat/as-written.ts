// Puts a line that others have written into Markdown, where it must not become a part of the text around it.

/** What Markdown would draw otherwise than it is written, hide or make a link of. */
const MARKS = [
  /[\\`*[\]<]/,
  /~(?=~)/,
  // A comment, which may have begun in the text above.
  /!(?=--)|(?<=--)>/,
  // A character that is given by its name.
  /&(?=#?\w+;)/,
  // A web address.
  /(?<=:\/?)\//,
  /(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/u,
  // Headings, lists, tables and rules begin a line.
  /^[!-/:-@\]-`{-~]|(?<=^\d+)[.)]/,
]
const ANY_MARK = new RegExp(MARKS.map(({ source }) => source).join('|'), 'gu')

/** The Markdown that reads as this very line. */
export function asWritten(line: string): string {
  return line.trim().replace(ANY_MARK, '\\$&')
}
