// Copies summaries to the meetings' pages in the wiki, where a search in Knowledge finds them. The minutes file is the
// record: a copy that fails is made again at the next start.

import { isLiveStatus } from '../../shared/meeting-status.ts'
import { errMsg } from '../../shared/text.ts'
import { getMeeting, listMeetings } from '../meetings/meeting-store.ts'
import { type StoredMinutes, sectionsOf } from '../meetings/minutes-file.ts'
import { writeSnapshotScreenText, writeSnapshotSummary } from '../meetings/snapshot-page.ts'
import { readSidecarRaw } from './sidecar.ts'

const BACKFILLED_MEETINGS = 40

export async function mirrorSummaryToSnapshot(id: string, minutes: StoredMinutes): Promise<void> {
  try {
    const meeting = await getMeeting(id)
    if (!meeting) return
    await writeSnapshotSummary(id, meeting.wiki, sectionsOf(minutes))
    if (meeting.screenText) await writeSnapshotScreenText(id, meeting.wiki, meeting.screenText)
  } catch (error) {
    console.warn(`[finalize] snapshot summary not written: ${errMsg(error)}`)
  }
}

/** Copies the summaries of the latest meetings to pages that miss them; tells how many. */
export async function backfillSnapshotSummaries(limit = BACKFILLED_MEETINGS): Promise<number> {
  let changed = 0
  for (const { id, wiki, status } of await listMeetings(limit)) {
    const minutes = isLiveStatus(status) ? null : readSidecarRaw(id)
    if (!minutes || minutes.tooShort) continue
    const hasChanged = await writeSnapshotSummary(id, wiki, sectionsOf(minutes)).catch(() => false)
    if (hasChanged) changed += 1
  }
  if (changed > 0) console.log(`[finalize] mirrored ${changed} summary block(s) into wiki snapshots`)
  return changed
}
