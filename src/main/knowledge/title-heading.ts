import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { NEW_PAGE_TITLE } from '../../shared/knowledge/page-title.ts'
import { mainHeading } from '../../shared/knowledge/prose.ts'
import { inOneLine } from '../../shared/text.ts'

/**
 * Returns the heading that repeats the title of a page, with its place in the text below the front matter. Null when the first
 * heading belongs to a part of the text: a page "Trip notes" may begin with "# Day 1".
 */
export function titleHeading(page: string, named = (title: string) => title): ReturnType<typeof mainHeading> {
  const { front, body } = splitFrontmatter(page)
  const heading = mainHeading(body)
  const title = fieldIn(front, 'title')
  const plain = (text: string) => named(inOneLine(text).normalize('NFC').toLowerCase())
  return heading && (!title || title === NEW_PAGE_TITLE || plain(heading.text) === plain(title))
    ? heading
    : null
}
