// The one search over all knowledge pages: for the user, for the assistant and for other programs.

import type { WikiSearchHit } from '../../shared/contract/knowledge.ts'
import type { KnowledgeScope } from '../../shared/contract/meetings.ts'
import { splitFrontmatter, stripFrontmatter } from '../../shared/front-matter.ts'
import type { Term } from '../../shared/term-lists.ts'
import { parseTemporalWindow } from '../../shared/time-phrase.ts'
import { titleTerms } from '../../shared/title-terms.ts'
import type { CorpusFile } from '../knowledge/corpus.ts'
import { pagesAbout } from './entity-pages.ts'
import { currentPages } from './indexed-pages.ts'
import { placeValue, rankPages, SEARCH_LIMIT } from './rank-pages.ts'
import { inScope } from './search-scope.ts'
import { buildSnippet, SNIPPET_LEN } from './snippet.ts'
import { findWord, lowerCase, tokenize, wordOf } from './words.ts'

/** So many pages are taken from each ranking. */
const FUSE_TOP = 30

/**
 * At most 40 pages, the best first. A time in the question, such as "last week", leaves only the pages from then; alone it
 * lists them, whatever the scope.
 */
export async function searchWikiPages(query: string, scope?: KnowledgeScope): Promise<WikiSearchHit[]> {
  const window = parseTemporalWindow(query)
  const question = window ? window.cleaned : query
  const terms = tokenize(question)
  if (terms.length === 0 && !window) return []

  const pages = await currentPages()
  const isFromThen = ({ mtime }: CorpusFile) => !window || (window.start <= mtime && mtime < window.end)
  if (terms.length === 0) return pages.all.filter(isFromThen).slice(0, SEARCH_LIMIT).map(withBeginning)

  const isWanted = (page: CorpusFile) => isFromThen(page) && inScope(page, scope)
  const scores = new Map<CorpusFile, number>()
  const add = (page: CorpusFile, value: number) => scores.set(page, (scores.get(page) ?? 0) + value)

  const byWords = new Map(pages.find(terms, FUSE_TOP, isWanted).map((hit) => [hit.page, hit]))
  for (const [place, page] of [...byWords.keys()].entries()) add(page, placeValue(place))
  for (const { page, value } of await pagesAbout(question, pages)) if (isWanted(page)) add(page, value)

  const sought = titleTerms(question)
  const isTitled = ({ meta }: CorpusFile) => {
    const title = meta.title.toLowerCase()
    return sought.every((term) => title.includes(term))
  }
  // Somebody who types the beginning of a title, or that of a page without a text, wants that page.
  const titled = pages.all.filter((page) => isTitled(page) && isWanted(page)).slice(0, FUSE_TOP)
  for (const page of titled) if (!scores.has(page)) add(page, placeValue(FUSE_TOP))

  return rankPages(
    [...scores].map(([page, score]) => {
      const { head, body } = splitFrontmatter(page.content)
      const { at, length, hits } = byWords.get(page) ?? {
        ...firstOf(terms, page.content, head.length),
        hits: 0,
      }
      const hit = { ...page.meta, ...buildSnippet(body, at - head.length, length), hits }
      return { hit, score, isTitled: isTitled(page) }
    }),
  )
}

function withBeginning({ meta, content }: CorpusFile): WikiSearchHit {
  const text = stripFrontmatter(content).replace(/\s+/g, ' ').trim()
  return { ...meta, snippet: text.slice(0, SNIPPET_LEN), matchStart: 0, matchLen: 0, hits: 0 }
}

/** The first place where a text has one of the terms, or its beginning. */
function firstOf(terms: Term[], content: string, from: number): { at: number; length: number } {
  const text = lowerCase(content)
  const places = terms.map(wordOf).map((word) => ({ at: findWord(text, word, from), length: word.length }))
  const found = places.filter(({ at }) => at >= 0).sort((one, other) => one.at - other.at)
  return found[0] ?? { at: from, length: 0 }
}
