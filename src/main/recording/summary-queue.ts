import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { whileWriting } from '../summaries/being-written.ts'
import { ensureSummary } from '../summaries/ensure-summary.ts'
import { markSummaryPending } from '../summaries/pending.ts'

/** The local service is still writing the last words of the transcript. */
const SUMMARY_DELAY_MS = 4000

/**
 * Has the summary of a meeting written that has just ended. When this run of the application can't finish it, the
 * stored mark makes the next one do so.
 */
export function queueSummary(id: string): void {
  try {
    markSummaryPending(id)
  } catch (error) {
    console.warn('[recording] pending-summary marker failed:', error)
  }
  whileWriting(id, async () => {
    await delay(SUMMARY_DELAY_MS)
    await ensureSummary(id)
  }).catch((error) => console.warn('[recording] post-stop finalize failed:', errMsg(error)))
}
