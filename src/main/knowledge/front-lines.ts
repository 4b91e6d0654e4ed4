// Changes single properties of a page's front matter and leaves all others as somebody wrote them.

import { splitFrontmatter } from '../../shared/front-matter.ts'

export function splitPage(page: string): { lines: string[]; head: string; body: string; hasFront: boolean } {
  const { head, front, body } = splitFrontmatter(page)
  return { head, lines: front ? front.split(/\r?\n/) : [], body, hasFront: head.includes('---') }
}

export function joinPage(lines: string[], body: string): string {
  return `---\n${lines.join('\n')}\n---\n${body}`
}

/** Replaces a property where it stands; one that is new goes to the end. Null removes it. */
export function withProperty(lines: string[], key: string, line: string | null): string[] {
  const added = line === null ? [] : [line]
  const at = lines.findIndex((other) => other.toLowerCase().startsWith(`${key.toLowerCase()}:`))
  if (at < 0) return [...lines, ...added]
  // The items of a list, or the lines of a longer text, belong to the line above them.
  const next = lines.findIndex((other, index) => index > at && !/^(?:[ \t]|-[ \t]|\r?$)/.test(other))
  return [...lines.slice(0, at), ...added, ...(next < 0 ? [] : lines.slice(next))]
}
