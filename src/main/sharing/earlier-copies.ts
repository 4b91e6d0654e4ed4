// Earlier versions gave away all of a page's file, also what the page hides, such as the transcript of a meeting. That is
// taken out of the copies that people have, once.

import { existsSync, statSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import type { ShareRecord } from '../../shared/contract/sharing.ts'
import { isMeetingPage } from '../../shared/knowledge/page-place.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { errMsg, inOneLine } from '../../shared/text.ts'
import { postAssistantNotice } from '../chat/notices.ts'
import { resolveWikiPath } from '../knowledge/wikis.ts'
import { hidesText } from './page-snapshot.ts'
import { share } from './share-meeting.ts'
import { copiesFromBefore, markAsShown } from './share-records.ts'

/** As when the machine is offline, or nobody is signed in. */
const RETRY_MS = 60 * 60_000

export async function mendEarlierCopies(): Promise<void> {
  const mended: string[] = []
  const left: ShareRecord[] = []
  let hasFailed = false
  for (const { copy, page } of copiesFromBefore()) {
    try {
      if (!(await heldMore(page))) {
        markAsShown(copy.id)
      } else if (isUnchanged(copy, page)) {
        await share({ kind: 'page', ...page }, [])
        mended.push(copy.title)
      } else {
        // What the user has written there since then goes to nobody before they say so.
        left.push(copy)
      }
    } catch (error) {
      hasFailed = true
      console.warn('[share] an earlier copy still holds what its page hides:', errMsg(error))
    }
  }
  if (hasFailed) setTimeout(() => mendEarlierCopies().catch(() => {}), RETRY_MS).unref()
  if (mended.length + left.length === 0) return
  await postAssistantNotice(told(mended, left), { quotesOthers: true })
  for (const { id } of left) markAsShown(id)
}

/** Of a page that is gone nobody can tell any more, unless it was that of a meeting. */
async function heldMore(page: PagePlace): Promise<boolean> {
  if (isMeetingPage(page)) return true
  return existsSync(resolveWikiPath(page.wiki, page.relPath)) && hidesText(page)
}

/** Whether the page still lies where it was shared, and says what it did then. */
function isUnchanged({ sourceKey, updatedAt }: ShareRecord, page: PagePlace): boolean {
  if (sourceKey !== sourceKeyOf({ kind: 'page', ...page })) return false
  const file = statSync(resolveWikiPath(page.wiki, page.relPath), { throwIfNoEntry: false })
  return file !== undefined && file.mtimeMs <= Date.parse(updatedAt)
}

function told(mended: string[], left: ShareRecord[]): string {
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
