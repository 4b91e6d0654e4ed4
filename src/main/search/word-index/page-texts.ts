// A page is searched in pieces, its texts: a page counts by its best one, whatever else stands in it.

import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { lowerCase } from '../../../shared/text.ts'
import { chunkContent } from '../chunks.ts'
import type { Term } from '../term-lists.ts'
import { tokenize } from '../words.ts'

export interface PageText {
  /** Where in the page it stands. */
  begin: number
  end: number
  terms: Term[]
  /** The marks of the links in it, see `linkMark`. */
  links: Term[]
  /** Front matter is no answer to a question, but may name somebody. */
  isRanked: boolean
}

export function* textsOf(page: string): Generator<PageText> {
  const { head } = splitFrontmatter(page)
  if (head) yield textAt(page, 0, head.length, false)
  for (const [begin, end] of passagesIn(page, head.length)) {
    const text = textAt(page, begin, end, true)
    if (text.terms.length > 0 || text.links.length > 0) yield text
  }
}

function textAt(page: string, begin: number, end: number, isRanked: boolean): PageText {
  const text = page.slice(begin, end)
  return { begin, end, terms: tokenize(text), links: linksIn(text), isRanked }
}

/** The chunks, each with the headings right before it: who seeks a word that stands in a heading wants that page. */
function* passagesIn(page: string, start: number): Generator<[begin: number, end: number]> {
  let done = start
  for (const { offset, text } of chunkContent(page)) {
    const end = offset + text.length
    yield [Math.min(offset, done), end]
    done = end
  }
  if (done < page.length) yield [done, page.length]
}

/** What every text has in its index that links to a page of this title. */
export function linkMark(title: string): Term {
  return `[[${lowerCase(title).slice(0, 1)}`
}

function linksIn(text: string): Term[] {
  const marks: Term[] = []
  for (let at = text.indexOf('[['); at >= 0; at = text.indexOf('[[', at + 2))
    marks.push(linkMark(text[at + 2] ?? ''))
  return marks
}
