// Keeps what the view of a page shows, and reads it from the core. The user can open another page at any moment, so an answer only
// counts if the page it was requested for is still shown.

import { create } from 'zustand'
import type {
  KnowledgeEntity,
  PagePlace,
  WikiPageMeta,
  WikiSearchHit,
} from '../../../src/shared/contract/wiki.ts'
import { pageKey, samePage } from '../../../src/shared/knowledge/page-place.ts'
import { inOrder, newestOnly } from '../../app/late-answers.ts'
import type { Edit } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { beginEdit } from '../drafts.ts'
import { type PageParts, readPage } from './page-text.ts'

/** The parts of the front matter that the user can change above the text. */
export type Head = Pick<PageParts, 'tags' | 'meta'>

export interface OpenPage extends Partial<Head> {
  page: WikiPageMeta | null
  /** The text of the whole file; null until it was read. */
  text: string | null
  hasFailed: boolean
  /** The text in the editor; null while the page isn't being edited. */
  draft: Edit | null
  saveState: 'idle' | 'saving' | 'failed'
  /** The pages that link to this one. */
  backlinks: WikiSearchHit[]
  /** The pages that mention this one without a link. */
  mentions: WikiSearchHit[]
  isLinking: boolean
  /** The people and projects that become links where a text mentions them. */
  entities: KnowledgeEntity[]
}

const BLANK = {
  hasFailed: false,
  // Only set while a change by the user isn't yet part of `text`.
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

/** Changes what is shown of a page, unless another page is open by now. */
export function changeOpen(place: PagePlace, changes: Partial<OpenPage>): void {
  if (shows(place)) useOpenPage.setState(changes)
}

/** Returns the tags and properties with the latest changes by the user; null until the page was read. */
export function headOf({ text, tags, meta }: Pick<OpenPage, 'text' | keyof Head>): Head | null {
  if (text === null) return null
  const stored = readPage(text)
  return { tags: tags ?? stored.tags, meta: meta ?? stored.meta }
}

/** Only a few texts are kept, since a page can have a megabyte. */
const KEPT_TEXTS = 12
const texts = new Map<string, string>()

/** Keeps the text of a page, so that the page opens at once the next time. Forgets the oldest text if there are too many. */
function rememberText(place: PagePlace, text: string): void {
  texts.delete(pageKey(place))
  texts.set(pageKey(place), text)
  if (texts.size > KEPT_TEXTS) texts.delete(texts.keys().next().value!)
}

/** Opens a page, or updates the one that is open. */
export function showPage(page: WikiPageMeta | null): void {
  const isOther = !page || !shows(page)
  const text = page && (texts.get(pageKey(page)) ?? null)
  useOpenPage.setState(isOther ? { ...BLANK, page, text, draft: page && beginEdit(page) } : { page })
  if (!page) return
  void readText(page)
  void loadLinks(page)
}

const beginReading = newestOnly()
const saves = { begun: 0, running: 0 }

/** Reads the page again. Only the answer to the latest request counts. */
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
  // If no change was being saved when the text was requested, and none since, the text contains all changes.
  const isSettled = savesBefore === saves.begun
  changeOpen(place, { text, hasFailed: false, ...(isSettled && { tags: undefined, meta: undefined }) })
}

/** Runs `save`, which changes the file of the page, and lets `readText` know about it. */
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
    // After a failure, the list that is shown stays.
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
