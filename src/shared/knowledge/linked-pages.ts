// Finds the page that a link in double brackets means, also in notes that were written in other applications.

import type { WikiPageMeta } from '../contract/wiki.ts'

/**
 * Returns the pages with this title. If there are none, a heading may follow the title, as in "Plan#Next steps", or folders may
 * stand before it, as in "trips/Plan". Other applications link notes by the names of their files, which stay when a page gets
 * another title. Among several pages, a link means the one in the wiki in which the link itself stands.
 */
export function linkedPages<Page extends Pick<WikiPageMeta, 'wiki' | 'title' | 'relPath' | 'source'>>(
  pages: Page[],
  link: string,
  wiki?: string | null,
): Page[] {
  const title = titleInLink(link)
  const withoutFolders = title.replace(/^.*\/(?=\S)/, '')
  const ways = [
    [isTitled, link],
    [isTitled, title],
    [isFiled, link],
    [isFiled, title],
    [isTitled, withoutFolders],
    [isFiled, withoutFolders],
  ] as const
  for (const [isMeant, written] of ways) {
    const name = inOneForm(written)
    const found = pages.filter((page) => isMeant(page, name))
    const nearest = found.filter((page) => page.wiki === wiki)
    if (found.length > 0) return nearest.length > 0 ? nearest : found
  }
  return []
}

/** Returns what a link can say to lead to this page: its title, or a name or path of its file. Another page can have it, too. */
export function namesInLinks({ title, relPath, source = '' }: WikiPageMeta): string[] {
  const folders = withoutExtension(relPath).split('/')
  const paths = folders.map((_, at) => folders.slice(at).join('/'))
  const files = [...paths, ...(isNote(source) ? [withoutExtension(source)] : [])].map(inOneForm)
  return [title, ...new Set(files.filter((name) => name !== inOneForm(title)))]
}

const isTitled = ({ title }: Pick<WikiPageMeta, 'title'>, name: string) => inOneForm(title) === name

/** Whether the page's file, or the file that the page was made from, has this name or path. */
function isFiled({ relPath, source = '' }: Pick<WikiPageMeta, 'relPath' | 'source'>, name: string): boolean {
  return `/${inOneForm(relPath)}`.endsWith(`/${name}`) || (isNote(source) && inOneForm(source) === name)
}

/** The title in a link, without a heading behind it. "Issue #5" is all title. */
export function titleInLink(link: string): string {
  return /^(.*?[^\s#])#[^\s#]/.exec(link)?.[1] ?? link
}

const NOTE = /\.(?:md|markdown)$/i
const isNote = (file: string) => NOTE.test(file)
const withoutExtension = (file: string) => file.replace(NOTE, '')
const inOneForm = (name: string) => withoutExtension(name.trim().normalize('NFC').toLowerCase())
