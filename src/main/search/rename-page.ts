import type { PagePlace, WikiPageMeta } from '../../shared/contract/wiki.ts'
import { splitFrontmatter, stripFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { propertiesIn } from '../../shared/knowledge/front-properties.ts'
import { SHARED_WIKI, samePage } from '../../shared/knowledge/page-place.ts'
import { errMsg, inOneLine } from '../../shared/text.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { readToChange } from '../foundation/read-text.ts'
import { changePages, type PageChange } from '../knowledge/change-pages.ts'
import { changeFront, withLines, withProperty } from '../knowledge/edit-front-matter.ts'
import { HEAD_BYTES, lastListedPages } from '../knowledge/page-list.ts'
import { followNewLinks } from '../knowledge/people-and-projects/written-parts.ts'
import { titleHeading } from '../knowledge/title-heading.ts'
import { resolveWikiPath } from '../knowledge/wikis.ts'
import { currentPages, earlierPages, type IndexedPages } from './indexed-pages.ts'
import { canBeLinked, linksTitle, pagesLinking, withLinksTo } from './page-links.ts'
import { latestWith } from './pages-mentioning.ts'

let latest: Promise<unknown> = Promise.resolve()

/** Gives a page another title, and changes the links of other pages to it. The name of its file stays. */
export function renameWikiPage(wiki: string, relPath: string, title: string): Promise<void> {
  // Pages are renamed one after the other, since each must see the links that the one before has changed.
  const renamed = latest.then(() => rename(wiki, relPath, title))
  latest = renamed.catch(() => {})
  return renamed
}

async function rename(wiki: string, relPath: string, wanted: string): Promise<void> {
  // A heading has one line.
  const title = inOneLine(wanted)
  if (!title) throw new ErrorForUser({ en: 'Title cannot be empty', zh: '标题不能为空' })

  const listed = lastListedPages()
  const pages = await (listed ? earlierPages(listed) : currentPages())
  const page = pages.at({ wiki, relPath })
  const linking = page ? await linkingPages(page, pages) : []
  if (linking.length > 0 && !canBeLinked(title)) {
    throw new ErrorForUser({
      en: 'Other pages link to this one, and no link can hold that title. Leave out square brackets, "`" and "|".',
      zh: '有其他页面链接到这里，而链接里不能有这样的标题。请去掉方括号、「`」和「|」。',
    })
  }
  const change = (text: string) => withLinksTo(text, page!.title, title)
  await changeLinks(linking, change, [{ wiki, relPath, change: (text) => retitled(text, title) }])
  if (listed && page && canBeLinked(title)) changeLaterLinks(page, change)
}

/** Changes the links to a page that has got its new title together with its meeting. */
export async function followNewTitle(place: PagePlace, from: string, to: string): Promise<void> {
  const pages = await currentPages()
  const page = pages.at(place)
  if (!page || !canBeLinked(to)) return
  const linking = await linkingPages({ ...page, title: from }, pages)
  await changeLinks(linking, (text) => withLinksTo(text, from, to))
}

/** Changes the links on these pages, together with what else has to change at the same moment. */
async function changeLinks(
  linking: WikiPageMeta[],
  change: (text: string) => string,
  others: PageChange[] = [],
): Promise<void> {
  await changePages([...others, ...linking.map((page) => ({ ...page, change, isMinor: true }))])
  followNewLinks(linking, change)
}

let latestCheck: Promise<unknown> = Promise.resolve()

/** Changes the links to an earlier title that other programs have written since the pages were listed. */
function changeLaterLinks(page: WikiPageMeta, change: (text: string) => string): void {
  latestCheck = latestCheck
    .then(async () => {
      await changeLinks(await linkingPages(page, await currentPages()), change)
    })
    .catch((error) => console.warn(`[wiki] links to "${page.title}" may be left:`, errMsg(error)))
}

/** Returns the pages that link to this one. Links that may mean another page with the same title don't count. */
async function linkingPages(page: WikiPageMeta, pages: IndexedPages): Promise<WikiPageMeta[]> {
  const title = page.title.toLowerCase()
  const twins = pages.all.filter((other) => !samePage(other, page) && other.title.toLowerCase() === title)
  if (twins.some(({ wiki }) => wiki === page.wiki)) return []
  // Pages that other people have shared link to pages of these people, not to the user's.
  const likely = (await pagesLinking(page.title, pages)).filter(
    (other) =>
      !samePage(other, page) &&
      other.wiki !== SHARED_WIKI &&
      (twins.length === 0 || other.wiki === page.wiki),
  )
  const linking = await latestWith(likely, likely.length, (text, other) =>
    linksTitle(stripFrontmatter(text), page.title) && canBeChanged(other, text) ? true : null,
  )
  return linking.map((found) => found.page)
}

/** Whether a page can be written without losing characters that can't be decoded. Otherwise it keeps its old link. */
function canBeChanged({ wiki, relPath }: WikiPageMeta, content: string): boolean {
  if (!content.includes('\ufffd')) return true
  try {
    return readToChange(resolveWikiPath(wiki, relPath)) !== ''
  } catch (error) {
    console.warn(`[wiki] ${wiki}/${relPath} keeps its link:`, errMsg(error))
    return false
  }
}

function retitled(page: string, title: string): string {
  const { head, body } = splitFrontmatter(page)
  const heading = titleHeading(page)
  // A heading that only comes after a long text is the heading of a part, not the title of the page.
  const isTitle = heading && Buffer.byteLength(head + body.slice(0, heading.end)) <= HEAD_BYTES
  const text = isTitle ? `${body.slice(0, heading.start)}# ${title}${body.slice(heading.end)}` : body
  const value = JSON.stringify(title)
  return changeFront(head + text, (front) =>
    propertiesIn(front, 'title').length > 0 || !front
      ? withProperty(front, 'title', value)
      : withLines(`title: ${value}`, front),
  )
}
