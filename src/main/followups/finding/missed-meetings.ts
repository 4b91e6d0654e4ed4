import { isLive } from '../../../shared/meetings/meeting-status.ts'
import { errMsg } from '../../../shared/text.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { readLedger } from '../ledger.ts'
import { followUpMode } from '../mode.ts'
import { mineMeetingById } from './mine-meeting.ts'

const HOUR_MS = 60 * 60 * 1000
const REST_MS = 6 * HOUR_MS
/** What was left to do in an older meeting has come up elsewhere by now. */
const OLDEST_MS = 3 * 24 * HOUR_MS
const LOOKED_AT = 40
const MOST_AT_ONCE = 3

let lastRunAt = 0

/** Searches the latest meetings that nobody has searched for loops, a few at a time and at most every six hours. */
export async function catchUpMeetings(): Promise<void> {
  const now = Date.now()
  // Either way, for the clock may have been set back.
  if (followUpMode() === 'off' || Math.abs(now - lastRunAt) < REST_MS) return
  lastRunAt = now
  try {
    const { mined } = readLedger()
    const missed = (await listMeetings(LOOKED_AT)).filter(
      (meeting) =>
        !isLive(meeting) &&
        meeting.summaryState === 'ready' &&
        now - Date.parse(meeting.startedAt) < OLDEST_MS &&
        mined[meeting.id] === undefined,
    )
    // In their order, as what came later counts.
    for (const { id } of missed.slice(0, MOST_AT_ONCE).reverse()) await mineMeetingById(id)
  } catch (error) {
    console.warn(`[followUps] catch-up failed: ${errMsg(error)}`)
  }
}
