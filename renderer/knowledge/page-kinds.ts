// Finds out what kind of thing a knowledge page is about, and how lists show this.

import type { WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { shortDateIn } from '../../src/shared/dates/day-labels.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../src/shared/interface-language.ts'
import type { CaptureVia } from '../../src/shared/knowledge/capture-vias.ts'
import { DOC_SECTION, isMeetingPage, SHARED_WIKI, spaceName } from '../../src/shared/knowledge/page-place.ts'
import { nameCase } from '../../src/shared/words/name-case.ts'

/** Stands for all spaces where otherwise the name of one is expected. */
export const ALL_SPACES = '*'
const SHARED_LABEL = 'Shared with me'

/** Results in the command palette have no `mtime`. */
type Page = Omit<WikiPageMeta, 'mtime'>

/** The parts of the Knowledge screen, which users know as "Pages", "Inbox" and "Graph". */
export type Segment = 'wiki' | 'docs' | 'graph'

export const CATEGORY_ORDER = [
  'Inbox',
  'Meetings',
  'Documents',
  'People',
  'Projects',
  'Journal',
  'Notes',
  SHARED_LABEL,
] as const

export type Category = (typeof CATEGORY_ORDER)[number]

const CHINESE_CATEGORIES: Record<Category, string> = {
  Inbox: '收件箱',
  Meetings: '会议',
  Documents: '文档',
  People: '人物',
  Projects: '项目',
  Journal: '日志',
  Notes: '笔记',
  [SHARED_LABEL]: spaceName(SHARED_WIKI, 'zh'),
}

export const categoryLabel = (category: Category, language: InterfaceLanguage) =>
  textIn(language, { en: category, zh: CHINESE_CATEGORIES[category] })

/** The headings for the ways in which pages were captured, in the order of the Inbox. */
export const VIA_LABEL: Record<CaptureVia, Texts> = {
  snap: { en: 'Snaps', zh: '截图' },
  chat: { en: 'From chat', zh: '来自聊天' },
  file: { en: 'Files', zh: '文件' },
  pasted: { en: 'Pasted', zh: '粘贴' },
  phone: { en: 'From iPhone', zh: '来自 iPhone' },
  'ai-chat': { en: 'AI chats', zh: 'AI 对话' },
  clipboard: { en: 'Clipboard', zh: '剪贴板' },
  review: { en: 'Evening review', zh: '晚间回顾' },
  shared: { en: SHARED_LABEL, zh: CHINESE_CATEGORIES[SHARED_LABEL] },
}

export const VIA_ORDER = Object.keys(VIA_LABEL) as CaptureVia[]

/** Pages that were captured in one of these ways, usually in passing, are shown in the Inbox. */
const INBOX_VIA: readonly CaptureVia[] = ['snap', 'chat', 'ai-chat', 'clipboard', 'review']

export function viaOf({ via, source }: Page): CaptureVia {
  return via ?? (source && source !== 'manual input' ? 'file' : 'pasted')
}

export function categoryOf(page: Page): Category {
  const path = page.relPath.toLowerCase()
  if (page.wiki === SHARED_WIKI || page.section === 'raw/shared') return SHARED_LABEL
  if (page.section === DOC_SECTION) return INBOX_VIA.includes(viaOf(page)) ? 'Inbox' : 'Documents'
  if (isMeetingPage(page)) return 'Meetings'
  if (path.includes('people/')) return 'People'
  if (/(?:projects|entities)\//.test(path)) return 'Projects'
  return path.includes('journal') ? 'Journal' : 'Notes'
}

export function inSegment(page: WikiPageMeta, segment: Segment): boolean {
  return segment !== 'docs' || categoryOf(page) === 'Inbox'
}

export function wikiLabel(wiki: string, language: InterfaceLanguage): string {
  return wiki === ALL_SPACES ? textIn(language, { en: 'All', zh: '全部' }) : spaceName(wiki, language)
}

/** The index of a colour in NOTE_COLORS. */
type Tint = 0 | 1 | 2 | 3 | 4

const KINDS = {
  en: {
    document: 'Document',
    meeting: 'Meeting',
    shared: 'Shared',
    person: 'Person',
    project: 'Project',
    entity: 'Entity',
    journal: 'Journal',
    note: 'Note',
  },
  zh: {
    document: '文档',
    meeting: '会议',
    shared: '分享',
    person: '人物',
    project: '项目',
    entity: '主题',
    journal: '日志',
    note: '笔记',
  },
}

export function pageKind(page: Page, language: InterfaceLanguage): { label: string; tint: Tint } {
  const path = page.relPath.toLowerCase()
  const kinds = KINDS[language]
  if (page.wiki === SHARED_WIKI)
    return { label: path.includes('meeting') ? kinds.meeting : kinds.shared, tint: 1 }
  switch (categoryOf(page)) {
    case 'Inbox':
      return { label: textIn(language, VIA_LABEL[viaOf(page)]).replace(/s$/, ''), tint: 3 }
    case 'Documents':
      return { label: kinds.document, tint: 3 }
    case 'Meetings':
      return { label: kinds.meeting, tint: 1 }
    case 'People':
      return { label: kinds.person, tint: 4 }
    case 'Projects':
      return { label: path.includes('entities/') ? kinds.entity : kinds.project, tint: 4 }
    case 'Journal':
      return { label: kinds.journal, tint: 0 }
    default:
      return { label: kinds.note, tint: 2 }
  }
}

export function displayTitle(page: WikiPageMeta): string {
  return ['People', 'Projects'].includes(categoryOf(page)) ? nameCase(page.title) : page.title
}

/** Returns the title that is displayed for a page of which only the path and the title are known. */
export function titleFor(relPath: string, title: string): string {
  return /(?:people|projects|entities)\//i.test(relPath) ? nameCase(title) : title
}

export function pageCaption(page: WikiPageMeta, language: InterfaceLanguage): string {
  const day = shortDateIn(language, page.mtime)
  if (categoryOf(page) !== 'Documents') return day
  const via = viaOf(page)
  const source = via === 'file' && (page.source || textIn(language, { en: 'File', zh: '文件' }))
  return `${day} · ${source || textIn(language, VIA_LABEL[via])}`
}
