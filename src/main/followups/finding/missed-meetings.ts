import type { MeetingListItem } from '../../../shared/contract/meetings.ts'
import { isLive } from '../../../shared/meetings/meeting-status.ts'
import { errMsg } from '../../../shared/text.ts'
import { text } from '../../../shared/untrusted.ts'
import { isWithin } from '../../foundation/is-within.ts'
import { folderForId } from '../../meetings/meeting-folders.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { readSummaryFile } from '../../meetings/summary/summary-file.ts'
import { readLedger } from '../ledger.ts'
import { followUpMode } from '../mode.ts'
import { searchStoredMeeting } from './search-meeting.ts'

const HOUR_MS = 60 * 60 * 1000
const REST_MS = 6 * HOUR_MS
/** Meetings with an older summary are left out, since anything important from them has come up elsewhere by now. */
const OLDEST_MS = 3 * 24 * HOUR_MS
const LOOKED_AT = 40
const MOST_AT_ONCE = 3

let lastRunAt = 0

/** After days without a network, the summary may have been written long after the meeting. */
function isRecent({ id, startedAt }: MeetingListItem): boolean {
  const writtenAt = text(readSummaryFile(folderForId(id))?.generatedAt)
  return [startedAt, writtenAt].some((moment) => Date.now() - Date.parse(moment) < OLDEST_MS)
}

/** Searches the latest meetings that were not searched for loops yet, a few at a time and at most every six hours. */
export async function searchMissedMeetings(): Promise<void> {
  if (followUpMode() === 'off' || isWithin(REST_MS, lastRunAt)) return
  lastRunAt = Date.now()
  try {
    const { mined } = readLedger()
    const missed = (await listMeetings(LOOKED_AT)).filter(
      (meeting) =>
        !isLive(meeting) &&
        meeting.summaryState === 'ready' &&
        mined[meeting.id] === undefined &&
        isRecent(meeting),
    )
    // The oldest first, since later meetings correct what earlier ones said.
    for (const { id } of missed.slice(0, MOST_AT_ONCE).reverse()) await searchStoredMeeting(id)
  } catch (error) {
    console.warn(`[followUps] catch-up failed: ${errMsg(error)}`)
  }
}
