// What the heartbeat has to know after a restart.

import { list, number, onlyText, record, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { type ReviewState, readReviewState } from './review/review-state.ts'

interface HeartbeatState extends ReviewState {
  /** The check-in that was dealt with last, such as "2026-11-30#0" for the first one of that day. */
  beatSlot?: string
  /** What the assistant saw at its last look, as a hash. */
  beatFingerprint?: string
  /** How many check-ins since then have found nothing new. */
  beatSkipped: number
  /** What check-ins have said in the last weeks, the oldest first. */
  told: { at: number; text: string }[]
  /** The latest events of the calendar that were dealt with when they began, by id or title, and start. */
  offeredEvents: string[]
}

/** Fields of other versions stay in the file. */
export const heartbeatState = stateFile<HeartbeatState>(
  () => dataPath('bot', 'heartbeat.json'),
  (stored) => ({
    ...stored,
    beatSlot: onlyText(stored.beatSlot),
    beatFingerprint: onlyText(stored.beatFingerprint),
    beatSkipped: number(stored.beatSkipped),
    told: list(stored.told).map((one) => ({ at: number(record(one).at), text: text(record(one).text) })),
    offeredEvents: texts(stored.offeredEvents),
    ...readReviewState(stored),
  }),
)
