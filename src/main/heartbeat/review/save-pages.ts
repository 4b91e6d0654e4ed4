// Saves the pages of the evening review in Knowledge. Each meeting, chat or dictation gets at most one, which goes with it.

import type { WikiPageMeta } from '../../../shared/contract/wiki.ts'
import { shortDate } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { COMMON_WIKI } from '../../../shared/knowledge/page-place.ts'
import { marksAsComments } from '../../../shared/meetings/summary-anchors.ts'
import { errMsg, withoutSigns } from '../../../shared/text.ts'
import { savePageToKnowledge } from '../../capture/save-to-knowledge.ts'
import { conversation } from '../../chat/conversation.ts'
import { listHistory } from '../../dictation/dictation-history.ts'
import { changePage } from '../../knowledge/change-pages.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { pageText } from '../../knowledge/page-text.ts'
import { deleteWikiPage } from '../../knowledge/pages.ts'
import { addedByUser, recordWrittenPage } from '../../knowledge/people-and-projects/written-parts.ts'
import { folderForId, hasSession } from '../../meetings/meeting-folders.ts'
import { withMarksOfMeeting } from '../../meetings/summary/keep-marks.ts'
import { heartbeatState } from '../heartbeat-state.ts'
import type { DaySource } from './conversations-of-day.ts'
import { REVIEW_ICON } from './pending-review.ts'
import type { PageDraft } from './review-plan.ts'
import type { ReviewedDay } from './which-day.ts'

/** With each page, the oldest of more keys than this is forgotten. No review reads the same hours again. */
const MOST_KEYS = 300

export function hasPage(key: string): boolean {
  return Object.hasOwn(heartbeatState.read().importedKeys, key)
}

/** A page that can't be saved is only logged, so that the others are. */
export async function savePage(
  { day, isCatchUp }: ReviewedDay,
  [key, { label, day: sourceDay, wiki = COMMON_WIKI, marks }]: [key: string, source: DaySource],
  { title, body }: PageDraft,
): Promise<void> {
  if (!(await isPresent(key))) return
  const dated = `${title} ${sourceDay}`
  const pages = await listWikiPages()
  const isKnown = pages.some((page) => [title, dated].map(plain).includes(plain(page.title)))
  if (isKnown) return
  try {
    const note = `Source: ${label} — kept by Ombrel's evening review of ${shortDate(atLocal(day))}`
    const saved = await savePageToKnowledge(dated, `${body}\n\n---\n${note}`, [], {
      ...{ via: 'review', quiet: true, icon: REVIEW_ICON, wiki, ...marks },
      ...(isCatchUp && { at: new Date(atLocal(day, 24 * 60 - 1)) }),
    })
    heartbeatState.change((state) => {
      const keys = Object.entries({ ...state.importedKeys, [key]: saved.relPath })
      state.importedKeys = Object.fromEntries(keys.slice(-MOST_KEYS))
      state.review?.imported.push({ title: saved.title, relPath: saved.relPath })
    })
    const [, meetingId] = /^meeting:(.+)/s.exec(key) ?? []
    const change = (page: string) => {
      const { head, body: text } = splitFrontmatter(page)
      const written = meetingId ? marksAsComments(withMarksOfMeeting(meetingId, text)) : text
      recordWrittenPage(saved, written)
      return head + written
    }
    changePage({ ...saved, change, isMinor: true })
  } catch (error) {
    console.warn(`[heartbeat] the review could not save a page: ${errMsg(error)}`)
  }
}

/** To be called when a meeting or a dictation was deleted, with its key. What the user has written on its page stays. */
export async function dropPageMadeFrom(key: string): Promise<void> {
  const relPath = heartbeatState.read().importedKeys[key]
  if (relPath === undefined) return
  heartbeatState.change(({ importedKeys }) => {
    delete importedKeys[key]
  })
  // The user may have moved the page to another wiki.
  const page = (await listWikiPages()).find((one) => one.relPath === relPath && one.via === 'review')
  const added = page && addedByUser(page, splitFrontmatter(pageText(page) ?? '').body)
  if (added) await deleteWrittenPage(page, added)
}

/** Deletes a page that the review has written, apart from what the user has added. */
export async function deleteWrittenPage(
  { wiki, relPath, title }: WikiPageMeta,
  added: string[],
): Promise<void> {
  const own = added.filter((part) => !part.startsWith('# '))
  if (own.length === 0) return deleteWikiPage(wiki, relPath)
  const change = (text: string) => `${splitFrontmatter(text).head}\n# ${title}\n\n${own.join('').trimEnd()}\n`
  changePage({ wiki, relPath, change })
}

/** The user may have deleted it while a model was writing its page. */
async function isPresent(key: string): Promise<boolean> {
  const [, kind, id = ''] = /^(\w+):(.*)$/s.exec(key) ?? []
  if (kind === 'meeting') return hasSession(folderForId(id))
  if (kind === 'chat') return (await conversation()).rows.some(({ ts }) => String(ts) === id)
  return kind !== 'dictation' || listHistory().some((entry) => entry.id === id)
}

const plain = (title: string) => withoutSigns(title.toLowerCase()).replace(/\s+/g, '')
