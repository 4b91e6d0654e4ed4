import { splitFrontmatter, stripFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { propertiesIn } from '../../shared/knowledge/front-properties.ts'
import { SHARED_WIKI, samePage } from '../../shared/knowledge/page-place.ts'
import { mainHeading } from '../../shared/knowledge/prose.ts'
import { errMsg, inOneLine } from '../../shared/text.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readToChange } from '../foundation/read-text.ts'
import { changePages } from './change-pages.ts'
import { type CorpusFile, loadCorpus } from './corpus.ts'
import { changeFront, withLines, withProperty } from './edit-front-matter.ts'
import { canBeLinked, linksTitle, withLinksTo } from './page-links.ts'
import { HEAD_BYTES } from './page-list.ts'
import { resolveWikiPath } from './wikis.ts'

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
  if (!title) throw new Error('Title cannot be empty')

  const corpus = await loadCorpus()
  const page = corpus.find((file) => samePage(file, { wiki, relPath }))
  const linking = page ? await linkingPages(page, corpus) : []
  if (linking.length > 0 && !canBeLinked(title)) {
    throw new Error(
      'Other pages link to this one, and no link can hold that title. Leave out square brackets, "`" and "|".',
    )
  }
  const change = (text: string) => withLinksTo(text, page!.meta.title, title)
  await changePages([
    { wiki, relPath, change: (text) => retitled(text, title) },
    ...linking.map((other) => ({ ...other, change, isMinor: true })),
  ])
}

/**
 * Returns the pages that link to this one. Empty when another page has the same title, since the links may mean that
 * one.
 */
async function linkingPages(page: CorpusFile, corpus: CorpusFile[]): Promise<CorpusFile[]> {
  const { title } = page.meta
  const others = corpus.filter((other) => other !== page)
  const isShared = others.some((other) => other.meta.title.toLowerCase() === title.toLowerCase())
  if (isShared) return []
  const linking: CorpusFile[] = []
  const giveWay = givingWay()
  for (const other of others) {
    // Pages that other people have shared link to pages of these people, not to the user's.
    const links = other.wiki !== SHARED_WIKI && linksTitle(stripFrontmatter(other.content), title)
    if (links && canBeChanged(other)) linking.push(other)
    await giveWay()
  }
  return linking
}

/** Whether a page can be written without losing characters that can't be decoded. Otherwise it keeps its old link. */
function canBeChanged({ wiki, relPath, content }: CorpusFile): boolean {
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
  const heading = mainHeading(body)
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
