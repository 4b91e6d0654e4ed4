import { fenceFor } from '../../shared/code-fence.ts'
import { escapeMarkdown } from '../chat/escape-markdown.ts'

/** An address after `escapeMarkdown`, which keeps it from becoming a link. */
const ADDRESS = /https?:\\\/\\\/[!-~]+/g

/** Returns Markdown that shows a plain text as it is: its lines and characters, with links to the addresses in it. */
export function textAsMarkdown(text: string): string {
  const lines = text.split('\n').map((line) => escapeMarkdown(line).replace(ADDRESS, unescaped))
  // Two spaces at the end of a line keep the next one from following on the same line.
  return lines.join('\n').replace(/(?<=\S)(?=\n.*\S)/g, '  ')
}

const unescaped = (address: string) => address.replace(/\\([!-/:-@[-`{-~])/g, '$1')

export function codeBlock(code: string): string {
  const fence = fenceFor(code)
  return `${fence}\n${code.trimEnd()}\n${fence}\n`
}
