// Finds and changes links between pages. A link is written [[Title]] or [[Title|other words]].

import type { PagePlace, WikiPageMeta, WikiSearchHit } from '../../shared/contract/wiki.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { linkedPages, namesInLinks } from '../../shared/knowledge/linked-pages.ts'
import { partsOfPage } from '../../shared/knowledge/page-parts.ts'
import { pageKey, SHARED_WIKI, samePage } from '../../shared/knowledge/page-place.ts'
import { changeOutsideCode, findInProse, findOutsideCode, standalone } from '../../shared/knowledge/prose.ts'
import { escapeRe, excerpt, inOneLine, wordStart } from '../../shared/text.ts'
import { changePages } from '../knowledge/change-pages.ts'
import { isEntityPage, listEntities } from '../knowledge/people-and-projects/entities.ts'
import { currentPages, type IndexedPages } from './indexed-pages.ts'
import { latestWith, pagesMentioning, pagesNaming, termsWithin } from './pages-mentioning.ts'
import { linkMark } from './word-index/page-texts.ts'

const MOST_HITS = 30

/**
 * Returns the pages that link to this page. For the page of a person or project, also returns those that mention them.
 */
export async function backlinks(wiki: string, relPath: string): Promise<WikiSearchHit[]> {
  const found = await Promise.all([
    orNone(entityBacklinks({ wiki, relPath })),
    orNone(pageBacklinks({ wiki, relPath })),
  ])
  const byPlace = new Map<string, WikiSearchHit>()
  for (const hit of found.flat()) if (!byPlace.has(pageKey(hit))) byPlace.set(pageKey(hit), hit)
  return [...byPlace.values()]
}

/**
 * Returns the pages that mention this page's title without a link. Mentions of people and projects are in `backlinks`.
 */
export async function mentionsToLink(wiki: string, relPath: string): Promise<WikiSearchHit[]> {
  if (isEntityPage({ wiki, relPath })) return []
  const pages = await currentPages()
  const target = pages.at({ wiki, relPath })
  if (!target) return []
  const { title } = target
  const names = namesInLinks(target)
  return pagesWith(title, await pagesNaming([title], pages), (body, page, front) => {
    // Pages that other people have shared can't be changed, so no link can be added there.
    if (samePage(page, target) || page.wiki === SHARED_WIKI || names.some((name) => linksTitle(body, name)))
      return -1
    return findMention(withoutProgram(front, body), title)
  })
}

async function orNone(search: Promise<WikiSearchHit[]>): Promise<WikiSearchHit[]> {
  try {
    return await search
  } catch (error) {
    console.error('[wiki] backlinks are missing:', error)
    return []
  }
}

/** Returns the pages that link to this one, be it by its title or by its file. */
async function pageBacklinks(place: PagePlace): Promise<WikiSearchHit[]> {
  const pages = await currentPages()
  const target = pages.at(place)
  if (!target) return []
  const linking = namesInLinks(target).map(async (name) => {
    const likely = await pagesLinking(name, pages)
    const wikis = [...new Set(likely.map(({ wiki }) => wiki))]
    const meant = wikis.filter((wiki) => linkedPages(pages.all, name, wiki).includes(target))
    const others = likely.filter((page) => meant.includes(page.wiki) && !samePage(page, target))
    return pagesWith(name, others, (body) => findOutsideCode(body, linkTo(name)))
  })
  return (await Promise.all(linking)).flat()
}

/** Returns the pages that may link to a title, the latest first. */
export function pagesLinking(title: string, pages: IndexedPages): Promise<WikiPageMeta[]> {
  return pages.having([[linkMark(title), ...termsWithin(title)]])
}

/** Returns the latest of the `likely` pages in which `find` finds the name. */
async function pagesWith(
  name: string,
  likely: WikiPageMeta[],
  find: (body: string, page: WikiPageMeta, front: string) => number,
): Promise<WikiSearchHit[]> {
  // A quick check, since not every likely page contains the name and searching outside of code takes longer.
  const named = new RegExp(escapeRe(name), 'iv')
  const hits = await latestWith(likely, MOST_HITS, (text, page) => {
    if (!named.test(text)) return null
    const { front, body } = splitFrontmatter(text)
    const at = find(body, page, front)
    return at < 0 ? null : textAround(body, at, name.length)
  })
  return hits.map(({ page, found }) => ({ ...page, snippet: found, matchStart: 0, matchLen: 0, hits: 1 }))
}

/** Returns the latest pages that mention the person or project of this page. Empty for any other page. */
async function entityBacklinks(place: PagePlace): Promise<WikiSearchHit[]> {
  const entity = (await listEntities()).find((entity) => samePage(entity, place))
  if (!entity) return []
  const mentions = await pagesMentioning(entity, await currentPages(), MOST_HITS)
  return mentions.map(({ page, text, found }) => mentionHit(page, text, found))
}

/** Returns the search result for a page that mentions somebody, with the text around the mention. */
function mentionHit(page: WikiPageMeta, text: string, found: RegExpExecArray): WikiSearchHit {
  return { ...page, snippet: around(text, found), matchStart: 0, matchLen: 0, hits: 1 }
}

/**
 * Returns the text around a mention. When the mention is in the front matter, returns the beginning of the text below
 * it.
 */
function around(content: string, { 0: name, index }: RegExpExecArray): string {
  const bodyAt = splitFrontmatter(content).head.length
  const start = Math.max(bodyAt, wordStart(content, index - 50, index))
  const text = excerpt(content, start, Math.max(bodyAt, index + name.length) + 90)
  return inOneLine(text)
}

function textAround(body: string, at: number, length: number): string {
  return inOneLine(excerpt(body, wordStart(body, at - 60, at), at + length + 90))
}

/**
 * Turns the first mention of a title in each of these pages into a link. When one page can't be written, none is
 * changed. Returns how many pages have got a link.
 */
export async function linkMentions(pages: [wiki: string, relPath: string][], title: string): Promise<number> {
  const change = (text: string) => withMentionLinked(text, title)
  return changePages(pages.map(([wiki, relPath]) => ({ wiki, relPath, change, isMinor: true })))
}

function withMentionLinked(page: string, wanted: string): string {
  const { head, front, body } = splitFrontmatter(page)
  const text = withoutProgram(front, body)
  const mentions = formsOf(wanted.trim()).map((title) => ({ title, at: findMention(text, title) }))
  const first = mentions.find(({ at }) => at >= 0)
  if (!first) return page
  const { title, at } = first
  const end = at + title.length
  return `${head}${body.slice(0, at)}[[${body.slice(at, end)}]]${body.slice(end)}`
}

/** The text of a page, up to the program if it is one that somebody has added: with a link in it, that would no longer run. */
function withoutProgram(front: string, body: string): string {
  const [about, text] = partsOfPage(front, body)
  return text?.written === 'code' ? about!.text : body
}

function findMention(body: string, title: string): number {
  if (title.length < 2 || !canBeLinked(title)) return -1
  return findInProse(body, standalone(title, { anyCase: true }))
}

/**
 * Whether a link can hold this title. A bracket would end the link too early, "`" begins code, and the text after "|"
 * is shown instead of the title.
 */
export function canBeLinked(title: string): boolean {
  return !/[[\]`]|[^\s|]\|[^\s|]/.test(title)
}

export function linksTitle(text: string, title: string): boolean {
  return linkTo(title).test(text) && findOutsideCode(text, linkTo(title)) >= 0
}

/** Changes all links to one title so that they lead to another. */
export function withLinksTo(page: string, from: string, to: string): string {
  const { head, body } = splitFrontmatter(page)
  return head + changeOutsideCode(body, (text) => text.replace(linkTo(from), () => `[[${to}`))
}

/** Returns the two ways in which a file can store a title: "é" may be one character or two. */
function formsOf(title: string): string[] {
  return [...new Set([title.normalize('NFC'), title.normalize('NFD')])]
}

/**
 * Finds the beginning of a link, up to the end of the title. The name of a heading may follow, as in [[Title#Heading]].
 */
function linkTo(title: string): RegExp {
  const forms = formsOf(title).map(escapeRe).join('|')
  return new RegExp(`\\[\\[(?:${forms})(?=\\]\\]|\\\\?\\||#[^\\s#\\]\\|])`, 'giv')
}
