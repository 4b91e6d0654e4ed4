// Copies summaries to the Knowledge pages of their meetings, where a search finds them. The original is the file in the
// meeting's folder: a copy that fails is made at the next start.

import { isLiveStatus } from '../../../shared/meetings/meeting-status.ts'
import { errMsg, localDateStamp } from '../../../shared/text.ts'
import { text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { folderForId, readSession } from '../../meetings/meeting-folders.ts'
import { giveOwnPage } from '../../meetings/meeting-page.ts'
import { writeScreenTextOnPage } from '../../meetings/meeting-page-blocks.ts'
import { listMeetings, meetingsNamedAlike } from '../../meetings/meeting-store.ts'
import { readScreenText } from '../../meetings/screen-text-file.ts'
import { addMissingSummaryToPage, writeSummaryOnPage } from '../../meetings/summary/summary-block.ts'
import { type StoredSummary, sectionsOf } from '../../meetings/summary/summary-file.ts'
import { readStoredSummary } from '../stored-summary.ts'

const BACKFILLED_MEETINGS = 40

/**
 * Copies the summary and the text of the screen to the meeting's page. With `replaces`, this also replaces what the
 * user has corrected on the page.
 */
export async function copySummaryToPage(
  id: string,
  stored: StoredSummary,
  { replaces = false } = {},
): Promise<void> {
  try {
    await writeSummaryOnPage(id, sectionsOf(stored), { replaces })
    const screenText = readScreenText(folderForId(id))
    if (screenText) await writeScreenTextOnPage(id, screenText)
  } catch (error) {
    console.warn(`[finalize] snapshot summary not written: ${errMsg(error)}`)
  }
}

/** Copies the summaries of the latest meetings to pages that lack them, and returns how many pages have changed. */
export async function copyMissingSummaries(): Promise<number> {
  await separatePages()
  let changed = 0
  for (const { id, status } of await listMeetings(BACKFILLED_MEETINGS)) {
    if (isLiveStatus(status)) continue
    if (await catchUp(id)) changed += 1
  }
  if (changed > 0) console.log(`[finalize] mirrored ${changed} summary block(s) into wiki snapshots`)
  return changed
}

/** The day up to which all meetings are known to have pages of their own. */
const separated = stateFile(
  () => dataPath('data', 'meeting-pages.json'),
  ({ until }) => ({ until: text(until) }),
)

/**
 * Gives each meeting a page of its own. Earlier versions had one page for all meetings with the same name and time of
 * day, and while Ombrel is closed, the local service still writes over an older page.
 */
async function separatePages(): Promise<void> {
  const giveWay = givingWay()
  const { until } = separated.read()
  const today = localDateStamp(new Date())
  for (const ids of meetingsNamedAlike()) {
    // The newest meeting is the first. When that one is old, all of them have been separated before.
    if (ids[0]!.slice(0, until.length) < until) continue
    const without = ids.filter((id) => !readSession(folderForId(id))?.has_dated_page)
    await giveWay()
    // One meeting may keep the page with the usual name.
    if (without.length < 2) continue
    for (const id of without) {
      if (giveOwnPage(id)) await copySummaryToPage(id, readStoredSummary(id) ?? {})
      else await catchUp(id, without)
      await giveWay()
    }
  }
  if (until !== today) separated.write({ until: today })
}

/**
 * Adds a missing summary to the page of a meeting. That page may contain the summary of any of the meetings in
 * `sharing`, which used to share it.
 */
async function catchUp(id: string, sharing: string[] = []): Promise<boolean> {
  const summaryOf = (meeting: string) => sectionsOf(readStoredSummary(meeting) ?? {})
  // The other summaries are read only when needed: a daily meeting has hundreds of them, and most pages don't contain a
  // summary to compare them with.
  const others = () => sharing.filter((other) => other !== id).map(summaryOf)
  return addMissingSummaryToPage(id, summaryOf(id), others).catch(() => false)
}
