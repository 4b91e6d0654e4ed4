// What the page view shows. It can turn to another page at any moment: an answer that was asked for one page changes
// nothing once another is shown.

import { create } from 'zustand'
import type {
  KnowledgeEntity,
  PagePlace,
  WikiPageMeta,
  WikiSearchHit,
} from '../../../src/shared/contract/knowledge.ts'
import { pageKey, samePage } from '../../../src/shared/knowledge/page-place.ts'
import { inOrder, newestOnly } from '../../app/late-answers.ts'
import type { Edit } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { draftOf } from './drafts.ts'
import { type PageParts, readPage } from './page-text.ts'

/** What the user may change of a page's head. */
export type Head = Pick<PageParts, 'tags' | 'meta'>

export interface OpenPage extends Partial<Head> {
  page: WikiPageMeta | null
  /** The whole file; null until it was read. */
  text: string | null
  hasFailed: boolean
  /** The body in its editor. */
  draft: Edit | null
  saveState: 'idle' | 'saving' | 'failed'
  /** The pages that mention this one, and those that do so without a link. */
  backlinks: WikiSearchHit[]
  mentions: WikiSearchHit[]
  isLinking: boolean
  /** The people and projects to whose pages texts are linked. */
  entities: KnowledgeEntity[]
}

const BLANK = {
  hasFailed: false,
  // The head as the user has just changed it; without a change it is the text's.
  tags: undefined,
  meta: undefined,
  saveState: 'idle',
  backlinks: [],
  mentions: [],
  isLinking: false,
} satisfies Partial<OpenPage>

export const useOpenPage = create<OpenPage>(() => ({
  ...BLANK,
  page: null,
  text: null,
  draft: null,
  entities: [],
}))

const open = () => useOpenPage.getState()
export const shows = (place: PagePlace) => samePage(open().page, place)

/** Changes what is shown unless that is another page by now. */
export function changeOpen(place: PagePlace, changes: Partial<OpenPage>): void {
  if (shows(place)) useOpenPage.setState(changes)
}

/** With what the user has just changed; null until the page was read. */
export function headOf({ text, tags, meta }: Pick<OpenPage, 'text' | keyof Head>): Head | null {
  if (text === null) return null
  const stored = readPage(text)
  return { tags: tags ?? stored.tags, meta: meta ?? stored.meta }
}

/** A page may hold a megabyte. */
const KEPT_TEXTS = 12
const texts = new Map<string, string>()

/** Keeps the text as the newest; the one that was kept the longest makes room. */
function rememberText(place: PagePlace, text: string): void {
  texts.delete(pageKey(place))
  texts.set(pageKey(place), text)
  if (texts.size > KEPT_TEXTS) texts.delete(texts.keys().next().value!)
}

let justMade: PagePlace | null = null

/** Whoever makes a page wants to write: it opens in its editor. */
export function startWriting(place: PagePlace): void {
  justMade = place
}

function editOf(page: WikiPageMeta): Edit | null {
  const isNew = samePage(justMade, page)
  justMade = null
  return draftOf(page) ?? (isNew ? { original: '', text: '' } : null)
}

/** Shows a page, or what is new of the one that is shown. */
export function showPage(page: WikiPageMeta | null): void {
  const isOther = !page || !shows(page)
  const text = page && (texts.get(pageKey(page)) ?? null)
  useOpenPage.setState(isOther ? { ...BLANK, page, text, draft: page && editOf(page) } : { page })
  if (!page) return
  void readText(page)
  void loadLinks(page)
}

const beginReading = newestOnly()
const saves = { begun: 0, running: 0 }

/** Reads the page again; of several answers only the last one asked for counts. */
export async function readText({ wiki, relPath }: PagePlace): Promise<void> {
  const place = { wiki, relPath }
  const isNewest = beginReading()
  const savesBefore = saves.running === 0 ? saves.begun : null
  const text = await ombrel.wiki.read(place).then(
    ({ content }) => content,
    () => null,
  )
  if (text !== null) rememberText(place, text)
  if (!isNewest()) return
  if (text === null) return changeOpen(place, { hasFailed: true })
  // A text that was read after the last change has it.
  const isSettled = savesBefore === saves.begun
  changeOpen(place, { text, hasFailed: false, ...(isSettled && { tags: undefined, meta: undefined }) })
}

/** Notes that the page's file changes until this ends. */
export async function whileSaving<Result>(save: () => Promise<Result>): Promise<Result> {
  saves.begun += 1
  saves.running += 1
  return save().finally(() => {
    saves.running -= 1
  })
}

const SHORTEST_MENTION = 3

const beginLinks = { backlinks: inOrder(), mentions: inOrder() }

export async function loadLinks(page: WikiPageMeta): Promise<void> {
  const { wiki, relPath } = page
  const load = async (kind: 'backlinks' | 'mentions', request: Promise<WikiSearchHit[]>) => {
    const isInOrder = beginLinks[kind]()
    // What is shown already stays when the core can't answer.
    const hits = await request.catch(() => null)
    if (hits && open().page?.title === page.title && isInOrder()) changeOpen(page, { [kind]: hits })
  }
  const isLongEnough = page.title.trim().length >= SHORTEST_MENTION
  await Promise.all([
    load('backlinks', ombrel.wiki.backlinks({ wiki, relPath })),
    load('mentions', isLongEnough ? ombrel.wiki.unlinkedMentions({ wiki, relPath }) : Promise.resolve([])),
  ])
}

export async function loadEntities(): Promise<void> {
  const entities = await ombrel.wiki.entities().catch(() => null)
  if (entities) useOpenPage.setState({ entities })
}
