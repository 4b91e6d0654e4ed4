// Reads the parts of a page's file that the page view shows.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { splitFrontmatter, tagsIn } from '../../../src/shared/knowledge/front-matter.ts'
import { propertiesIn, textOf } from '../../../src/shared/knowledge/front-properties.ts'
import { DOC_SECTION } from '../../../src/shared/knowledge/page-place.ts'
import { withoutTranscript } from '../../../src/shared/knowledge/shown-text.ts'
import type { Category } from '../page-kinds.ts'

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

type Headings = Record<string, string>

const OF_DOCUMENTS: Headings = { Summary: '概述', 'Key points': '要点', 'Full text': '全文' }
const OF_PEOPLE_AND_PROJECTS: Headings = { Current: '现状', History: '过往', Log: '记录' }

/** The headings that the core writes into pages. In the files they are always English. */
const CHINESE_HEADINGS: Partial<Record<Category, Headings>> = {
  Inbox: OF_DOCUMENTS,
  Documents: OF_DOCUMENTS,
  Meetings: {
    Summary: '纪要',
    'Action Items': '行动项',
    'Waiting On': '在等对方',
    'Follow-ups': '后续跟进',
    'On screen': '屏幕上的内容',
  },
  People: OF_PEOPLE_AND_PROJECTS,
  Projects: OF_PEOPLE_AND_PROJECTS,
}

/** Translates the headings that the core wrote. The document's own text, which may have the same ones, stays as it is. */
export function withOwnHeadings(body: string, category: Category, language: InterfaceLanguage): string {
  const headings = CHINESE_HEADINGS[category]
  if (language !== 'zh' || !headings) return body
  const end = headings === OF_DOCUMENTS ? body.search(/(?<=^## Full text)$/m) : body.length
  const about = body.slice(0, Math.max(0, end))
  const shown = Object.entries(headings).reduce(
    (text, [heading, chinese]) => text.replace(new RegExp(`^## ${heading}$`, 'm'), `## ${chinese}`),
    about,
  )
  return withChineseIntroduction(shown, headings) + body.slice(about.length)
}

/** New pages of people and projects have this line above their meetings, in place of headings. */
function withChineseIntroduction(text: string, headings: Headings): string {
  if (headings !== OF_PEOPLE_AND_PROJECTS) return text
  return text.replace(/^Meetings (with|about) .*:$/m, (_, link) =>
    link === 'with' ? '一起开过的会议：' : '相关的会议：',
  )
}
