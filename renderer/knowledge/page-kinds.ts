// Finds out what kind of thing a knowledge page is about, and how lists show this.

import type { WikiPageMeta } from '../../src/shared/contract/knowledge.ts'
import { shortDate } from '../../src/shared/dates/day-labels.ts'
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

/** The headings for the ways in which pages were captured, in the order of the Inbox. */
export const VIA_LABEL: Record<CaptureVia, string> = {
  snap: 'Snaps',
  chat: 'From chat',
  file: 'Files',
  pasted: 'Pasted',
  'ai-chat': 'AI chats',
  clipboard: 'Clipboard',
  review: 'Evening review',
  shared: SHARED_LABEL,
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

export function wikiLabel(wiki: string): string {
  return wiki === ALL_SPACES ? 'All' : spaceName(wiki)
}

/** The index of a colour in NOTE_COLORS. */
type Tint = 0 | 1 | 2 | 3 | 4

export function pageKind(page: Page): { label: string; tint: Tint } {
  const path = page.relPath.toLowerCase()
  if (page.wiki === SHARED_WIKI) return { label: path.includes('meeting') ? 'Meeting' : 'Shared', tint: 1 }
  switch (categoryOf(page)) {
    case 'Inbox':
      return { label: VIA_LABEL[viaOf(page)].replace(/s$/, ''), tint: 3 }
    case 'Documents':
      return { label: 'Document', tint: 3 }
    case 'Meetings':
      return { label: 'Meeting', tint: 1 }
    case 'People':
      return { label: 'Person', tint: 4 }
    case 'Projects':
      return { label: path.includes('entities/') ? 'Entity' : 'Project', tint: 4 }
    case 'Journal':
      return { label: 'Journal', tint: 0 }
    default:
      return { label: 'Note', tint: 2 }
  }
}

export function displayTitle(page: WikiPageMeta): string {
  return ['People', 'Projects'].includes(categoryOf(page)) ? nameCase(page.title) : page.title
}

/** Returns the title that is displayed for a page of which only the path and the title are known. */
export function titleFor(relPath: string, title: string): string {
  return /(?:people|projects|entities)\//i.test(relPath) ? nameCase(title) : title
}

export function pageCaption(page: WikiPageMeta): string {
  const day = shortDate(page.mtime)
  if (categoryOf(page) !== 'Documents') return day
  const via = viaOf(page)
  return `${day} · ${via === 'file' ? page.source || 'File' : VIA_LABEL[via]}`
}
