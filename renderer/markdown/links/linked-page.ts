// Finds the page that a link in double brackets means, also in notes that were written in other applications.

import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'

/**
 * Returns the pages with this title. If there are none, a heading may follow the title, as in "Plan#Next steps", or folders may
 * stand before it, as in "trips/Plan", and notes that came from a file can be linked by the name of the file.
 */
export function linkedPages<Page extends Pick<WikiPageMeta, 'title' | 'source'>>(
  pages: Page[],
  link: string,
): Page[] {
  const title = titleInLink(link)
  const names = [link, title, title.replace(/^.*\/(?=\S)/, '')].map(inOneForm)
  const named = (nameOf: (page: Page) => string | undefined) =>
    names.map((name) => pages.filter((page) => nameOf(page) === name)).find((found) => found.length > 0)
  return (
    named(({ title }) => inOneForm(title)) ??
    named(({ source }) => (source && /\.(?:md|markdown)$/i.test(source) ? inOneForm(source) : undefined)) ??
    []
  )
}

/** The title in a link, without a heading behind it. "Issue #5" is all title. */
export function titleInLink(link: string): string {
  return /^(.*?[^\s#])#[^\s#]/.exec(link)?.[1] ?? link
}

const inOneForm = (name: string) =>
  name
    .trim()
    .normalize('NFC')
    .toLowerCase()
    .replace(/\.(?:md|markdown)$/, '')
