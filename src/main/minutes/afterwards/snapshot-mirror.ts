// Copies summaries to the meetings' pages in the wiki, where a search in Knowledge finds them. The minutes file is the
// record: a copy that fails is made again at the next start.

import { isLiveStatus } from '../../../shared/meetings/meeting-status.ts'
import { errMsg, localDateStamp } from '../../../shared/text.ts'
import { text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { folderForId, readSession } from '../../meetings/meeting-folders.ts'
import { listMeetings, meetingsNamedAlike } from '../../meetings/meeting-store.ts'
import { readScreenText } from '../../meetings/screen-text.ts'
import {
  catchUpSnapshotSummary,
  writeSnapshotScreenText,
  writeSnapshotSummary,
} from '../../meetings/snapshot-blocks.ts'
import { giveOwnPage } from '../../meetings/snapshot-page.ts'
import { type StoredMinutes, sectionsOf } from '../../meetings/summary/minutes-file.ts'
import { readSidecarRaw } from '../stored-minutes.ts'

const BACKFILLED_MEETINGS = 40

/** `replaces` also what the user has corrected on the page. */
export async function mirrorSummaryToSnapshot(
  id: string,
  minutes: StoredMinutes,
  { replaces = false } = {},
): Promise<void> {
  try {
    await writeSnapshotSummary(id, sectionsOf(minutes), { replaces })
    const screenText = readScreenText(folderForId(id))
    if (screenText) await writeSnapshotScreenText(id, screenText)
  } catch (error) {
    console.warn(`[finalize] snapshot summary not written: ${errMsg(error)}`)
  }
}

/** Copies the summaries of the latest meetings to pages that miss them; tells how many. */
export async function backfillSnapshotSummaries(limit = BACKFILLED_MEETINGS): Promise<number> {
  await separatePages()
  let changed = 0
  for (const { id, status } of await listMeetings(limit)) {
    if (isLiveStatus(status)) continue
    if (await catchUp(id)) changed += 1
  }
  if (changed > 0) console.log(`[finalize] mirrored ${changed} summary block(s) into wiki snapshots`)
  return changed
}

/** Until which day all meetings have pages of their own. */
const separated = stateFile(
  () => dataPath('data', 'meeting-pages.json'),
  ({ until }) => ({ until: text(until) }),
)

/**
 * Earlier versions had one page for all meetings of the same name and time of day, and the local service still writes over an
 * older page while Ombrel is closed.
 */
async function separatePages(): Promise<void> {
  const giveWay = givingWay()
  const { until } = separated.read()
  const today = localDateStamp(new Date())
  for (const ids of meetingsNamedAlike()) {
    // The newest comes first. Nothing has changed for those that are all older.
    if (ids[0]!.slice(0, until.length) < until) continue
    const without = ids.filter((id) => !readSession(folderForId(id))?.has_dated_page)
    await giveWay()
    // One of them may keep the name.
    if (without.length < 2) continue
    for (const id of without) {
      if (giveOwnPage(id)) await mirrorSummaryToSnapshot(id, readSidecarRaw(id) ?? {})
      else await catchUp(id, without)
      await giveWay()
    }
  }
  if (until !== today) separated.write({ until: today })
}

/** The page may hold the summary of any of these meetings. */
async function catchUp(id: string, sharing: string[] = []): Promise<boolean> {
  const summaryOf = (meeting: string) => sectionsOf(readSidecarRaw(meeting) ?? {})
  // A daily meeting has hundreds of them, and most pages hold nothing to compare them with.
  const others = () => sharing.filter((other) => other !== id).map(summaryOf)
  return catchUpSnapshotSummary(id, summaryOf(id), others).catch(() => false)
}
