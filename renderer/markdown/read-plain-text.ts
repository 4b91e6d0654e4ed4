import { linkToSearch } from './links/add-links.ts'
import { type Content, part, withAddresses } from './read-markdown.ts'

/** The links that `autoLinkEntities` has added, and the titles of pages in double brackets. */
const LINKS = /\[([^[\]\n]+)\]\((#entity=[^()\s]+)\)|(?<=\[\[)[^[\]|\n]{2,400}(?=\]\])/g

/** Reads a text that isn't Markdown. It keeps all its characters, and has links to addresses, people and pages. */
export function readPlainText(text: string): Content[] {
  const contents: Content[][] = []
  let end = 0
  for (const { 0: found, 1: name = found, 2: href = linkToSearch(found), index } of text.matchAll(LINKS)) {
    contents.push(withAddresses(text.slice(end, index)), [part('a', [name], { href })])
    end = index + found.length
  }
  return [...contents, withAddresses(text.slice(end))].flat()
}
