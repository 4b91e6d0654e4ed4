/** How a paragraph or a list begins, but hardly ever the line of a program or a setting below its comment. */
const WORDS = String.raw`\s*(?:[-*+>] |\d+[.)] |\p{Lu}[\p{Ll}\s’']|\p{Lo}|[*|![]|${'```'})`

const MARKS = [
  // Headings. In programs and settings, "#" begins a comment, so a single one only counts above everything else.
  String.raw`^(?<![^\n]\n)#{2,6} \S.*\n${WORDS}`,
  String.raw`(?<![^])# \S.*\n\s*\n${WORDS}`,
  // Code, tasks, the line below the head of a table, and links.
  '^```',
  String.raw`^[ \t]*[-*+] \[[ xX]\] \S`,
  String.raw`^\|?(?: *:?-{2,}:? *\|)+(?: *:?-{2,}:?)? *$`,
  String.raw`\]\((?:https?:|mailto:)`,
]
const MARK = new RegExp(MARKS.join('|'), 'mu')

/** Bold words. Programs have "2**3", "f(**a, **b)" and "**\/*.ts". */
const BOLD = /(?<![\w)\]*"'/`])\*{2,3}(?=[^\s*/.])[^*\n]*[^\s*(]\*\*(?![\w/])/

/** A line of a chat or a log: "[Ann]: Hi", "[10:02] Hi". Markdown has "[1]: https://…", which is the address of a link. */
const SAID = /^\[(?!\^)[^\]\n]{0,60}(?:\d:\d\d[^\]\n]{0,30}\]|\]: (?! *(?:[<#/.]|https?:)))/m

/**
 * Whether a text that somebody has pasted was written as Markdown, as the answers of AI applications are. In doubt it wasn't: then a
 * reader sees a few marks too many, while a plain text would lose characters as Markdown.
 */
export function isMarkdown(text: string): boolean {
  return !SAID.test(text) && (MARK.test(text) || (BOLD.test(text) && !text.includes('/*')))
}
