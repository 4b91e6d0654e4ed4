// Earlier versions shared the whole file of a page, including parts that the page hides, such as the transcript of a
// meeting. This module removes these parts once from the copies that other people have.

import { existsSync, statSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import type { ShareRecord } from '../../shared/contract/sharing.ts'
import { isMeetingPage } from '../../shared/knowledge/page-place.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { errMsg, inOneLine } from '../../shared/text.ts'
import { postAssistantNotice } from '../chat/notices.ts'
import { resolveWikiPath } from '../knowledge/wikis.ts'
import { hidesText } from './page-snapshot.ts'
import { share } from './share.ts'
import { copiesOfEarlierVersions, markAsShown } from './share-records.ts'

/** A copy can't be replaced while the machine is offline or nobody is signed in. */
const RETRY_MS = 60 * 60_000

/**
 * Replaces the copies that contain hidden parts, and tells the user about it. If a page has changed since it was
 * shared, its copy is left alone and the user is asked to look at it.
 */
export async function mendEarlierCopies(): Promise<void> {
  const mended: string[] = []
  const left: ShareRecord[] = []
  let hasFailed = false
  for (const { copy, page } of copiesOfEarlierVersions()) {
    try {
      if (!(await mayHideText(page))) {
        markAsShown(copy.id)
      } else if (isUnchanged(copy, page)) {
        await share({ kind: 'page', ...page }, [])
        mended.push(copy.title)
      } else {
        // A new copy would also contain what the user has written since then, and nobody gets that unless the user says
        // so.
        left.push(copy)
      }
    } catch (error) {
      hasFailed = true
      console.warn('[share] an earlier copy still holds what its page hides:', errMsg(error))
    }
  }
  if (hasFailed) setTimeout(() => mendEarlierCopies().catch(() => {}), RETRY_MS).unref()
  if (mended.length + left.length === 0) return
  await postAssistantNotice(noticeText(mended, left), { quotesOthers: true })
  for (const { id } of left) markAsShown(id)
}

/**
 * A page that no longer exists can't be checked. Only for the page of a meeting is it known that it hides a transcript.
 */
async function mayHideText(page: PagePlace): Promise<boolean> {
  if (isMeetingPage(page)) return true
  return existsSync(resolveWikiPath(page.wiki, page.relPath)) && hidesText(page)
}

/** Whether the page is still in the same place and has not been edited since it was shared. */
function isUnchanged({ sourceKey, updatedAt }: ShareRecord, page: PagePlace): boolean {
  if (sourceKey !== sourceKeyOf({ kind: 'page', ...page })) return false
  const file = statSync(resolveWikiPath(page.wiki, page.relPath), { throwIfNoEntry: false })
  return file !== undefined && file.mtimeMs <= Date.parse(updatedAt)
}

function noticeText(mended: string[], left: ShareRecord[]): string {
  const listed = (titles: string[]) => titles.map((title) => `“${inOneLine(title)}”`).join(', ')
  return [
    'Pages that you shared with an earlier version of Ombrel also gave people what the page itself hides, such as a meeting’s transcript.',
    mended.length > 0 && `I’ve taken that out of what they have of ${listed(mended)}.`,
    left.length > 0 &&
      `Please look at ${listed(left.map(({ title }) => title))}, where the page has changed or gone since: “Update shared copy” on the page gives people what it shows now, and Settings → “What others have from you” ends the sharing.`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
