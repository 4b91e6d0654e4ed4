// Reads the parts of a page's file that the page view shows.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { splitFrontmatter, tagsIn } from '../../../src/shared/knowledge/front-matter.ts'
import { propertiesIn, textOf } from '../../../src/shared/knowledge/front-properties.ts'
import { DOC_SECTION } from '../../../src/shared/knowledge/page-place.ts'
import { withoutTranscript } from '../../../src/shared/knowledge/shown-text.ts'

export interface PageParts {
  body: string
  tags: string[]
  /** The properties that have a value, without quotes. */
  meta: Record<string, string>
}

export function readPage(text: string): PageParts {
  const { front, body } = splitFrontmatter(text)
  const properties = propertiesIn(front)
    .map(({ key, value }) => [key, textOf(value)] as const)
    .filter(([, text]) => text)
  const meta = Object.fromEntries(properties)
  return { body, tags: tagsIn(front), meta }
}

/**
 * Whether the line breaks of a page are kept, as for the text of a letter or a spreadsheet. In Markdown, lines without a blank line
 * between them are one paragraph.
 */
export function hasOwnLines({ section }: { section: string }, { source = '', converter }: PageParts['meta']) {
  return section === DOC_SECTION && !converter && !/\.(?:md|markdown)$/i.test(source)
}

/**
 * Returns the body without what the page view doesn't repeat: the title, and the transcript of a meeting. The text is normalized,
 * like titles and names are, so that these can be found in it.
 */
export function readerBody(written: string, { title }: { title: string }, isMeeting: boolean): string {
  const body = written.normalize('NFC')
  const [heading = '', text = ''] = /^\s*#[ \t]+([^\n]*)\n?/.exec(body) ?? []
  const isTitle = text.trim().toLowerCase() === title.trim().toLowerCase()
  const shown = isTitle ? body.slice(heading.length) : body
  return isMeeting ? withoutTranscript(shown) : shown
}

/** The headings that the core writes into the page of a document. In the file they are always English. */
const CHINESE_HEADINGS = { Summary: '概述', 'Key points': '要点', 'Full text': '全文' }

/** Shows these headings in the user's language. The document's own text, which may have the same ones, stays as it is. */
export function withOwnHeadings(
  body: string,
  { section }: { section: string },
  language: InterfaceLanguage,
): string {
  const end = section === DOC_SECTION && language === 'zh' ? body.search(/(?<=^## Full text)$/m) : 0
  const about = body.slice(0, Math.max(0, end))
  const shown = Object.entries(CHINESE_HEADINGS).reduce(
    (text, [heading, chinese]) => text.replace(new RegExp(`^## ${heading}$`, 'm'), `## ${chinese}`),
    about,
  )
  return shown + body.slice(about.length)
}
