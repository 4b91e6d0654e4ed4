// Reads the parts of a page's file that the page view shows.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { splitFrontmatter, tagsIn } from '../../../src/shared/knowledge/front-matter.ts'
import { propertiesIn, textOf } from '../../../src/shared/knowledge/front-properties.ts'
import { DOC_SECTION } from '../../../src/shared/knowledge/page-place.ts'
import { withoutTranscript } from '../../../src/shared/knowledge/shown-text.ts'
import type { Category } from '../page-kinds.ts'

export interface PageParts {
  front: string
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
  return { front, body, tags: tagsIn(front), meta }
}

/**
 * Whether the line breaks in the Markdown of a page are kept, as in what somebody has pasted. In Markdown, lines without a blank line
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

type Translation = [written: RegExp, chinese: string]

const heading = (written: string, chinese: string): Translation => [
  new RegExp(`^## ${written}$`, 'm'),
  `## ${chinese}`,
]

const IN_DOCUMENTS = [heading('Summary', '概述'), heading('Key points', '要点'), heading('Full text', '全文')]
const IN_PEOPLE_AND_PROJECTS: Translation[] = [
  heading('Current', '现状'),
  heading('History', '过往'),
  heading('Log', '记录'),
  // New pages have one of these lines above their meetings, in place of headings.
  [/^Meetings with .*:$/m, '一起开过的会议：'],
  [/^Meetings about .*:$/m, '相关的会议：'],
]

/** The headings that the core writes into pages. In the files they are always English. */
const CHINESE_HEADINGS: Partial<Record<Category, Translation[]>> = {
  Inbox: IN_DOCUMENTS,
  Documents: IN_DOCUMENTS,
  Meetings: [
    heading('Summary', '纪要'),
    heading('Action Items', '行动项'),
    heading('Waiting On', '在等对方'),
    heading('Follow-ups', '后续跟进'),
    heading('On screen', '屏幕上的内容'),
  ],
  People: IN_PEOPLE_AND_PROJECTS,
  Projects: IN_PEOPLE_AND_PROJECTS,
}

/** Translates the headings that the core wrote. The document's own text, which may have the same ones, stays as it is. */
export function withOwnHeadings(body: string, category: Category, language: InterfaceLanguage): string {
  const headings = CHINESE_HEADINGS[category]
  if (language !== 'zh' || !headings) return body
  const end = headings === IN_DOCUMENTS ? body.search(/(?<=^## Full text)$/m) : body.length
  const about = body.slice(0, Math.max(0, end))
  const shown = headings.reduce((text, [written, chinese]) => text.replace(written, chinese), about)
  return shown + body.slice(about.length)
}
