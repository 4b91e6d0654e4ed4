import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { whileWriting } from '../minutes/being-written.ts'
import { ensureFinalize } from '../minutes/finalize.ts'
import { markSummaryPending } from '../minutes/pending.ts'

/** The service still writes the last words of the transcript. */
const SUMMARY_DELAY_MS = 4000

/** Has the minutes of an ended meeting written. The mark makes the next start do it if this run can't. */
export function queueSummary(id: string): void {
  try {
    markSummaryPending(id)
  } catch (error) {
    console.warn('[recording] pending-summary marker failed:', error)
  }
  whileWriting(id, async () => {
    await delay(SUMMARY_DELAY_MS)
    await ensureFinalize(id)
  }).catch((error) => console.warn('[recording] post-stop finalize failed:', errMsg(error)))
}
