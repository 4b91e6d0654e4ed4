// Saves the pages of the evening review in Knowledge. Each meeting, chat or dictation gets at most one.

import { shortDate } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { COMMON_WIKI } from '../../../shared/knowledge/page-place.ts'
import { errMsg, withoutSigns } from '../../../shared/text.ts'
import { saveTextToKnowledge } from '../../capture/save-to-knowledge.ts'
import { changePage } from '../../knowledge/change-pages.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { withMarksOfMeeting } from '../../meetings/summary/keep-marks.ts'
import { heartbeatState } from '../heartbeat-state.ts'
import type { DaySource } from './conversations-of-day.ts'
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
  [key, { label, day: sourceDay, wiki = COMMON_WIKI }]: [key: string, source: DaySource],
  { title, body }: PageDraft,
): Promise<void> {
  const dated = `${title} ${sourceDay}`
  const pages = await listWikiPages()
  const isKnown = pages.some((page) => [title, dated].map(plain).includes(plain(page.title)))
  if (isKnown) return
  try {
    const note = `Source: ${label} — kept by Ombrel's evening review of ${shortDate(atLocal(day))}`
    const saved = await saveTextToKnowledge(`${dated}\n\n${body}`, note, [], {
      ...{ quiet: true, icon: '📚', wiki },
      ...(isCatchUp && { at: new Date(atLocal(day, 24 * 60 - 1)) }),
    })
    heartbeatState.change((state) => {
      const keys = Object.entries({ ...state.importedKeys, [key]: saved.relPath })
      state.importedKeys = Object.fromEntries(keys.slice(-MOST_KEYS))
      state.review?.imported.push({ title: saved.title, relPath: saved.relPath })
    })
    const [, meetingId] = /^meeting:(.+)/s.exec(key) ?? []
    if (meetingId) {
      const change = (page: string) => {
        const { head, body: text } = splitFrontmatter(page)
        return head + withMarksOfMeeting(meetingId, text)
      }
      changePage({ wiki, relPath: saved.relPath, change, isMinor: true })
    }
  } catch (error) {
    console.warn(`[heartbeat] the review could not save a page: ${errMsg(error)}`)
  }
}

const plain = (title: string) => withoutSigns(title.toLowerCase()).replace(/\s+/g, '')
