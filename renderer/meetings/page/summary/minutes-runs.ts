// Asking the core for minutes: those that are still owed, or new ones in the place of those that are there.

import type { FinalizeResult } from '../../../../src/shared/contract/meetings.ts'
import { isLive } from '../../../../src/shared/meetings/meeting-status.ts'
import { MODEL_FAILURES } from '../../../../src/shared/model-failure.ts'
import { showActionToast } from '../../../app/toast.tsx'
import { ombrel } from '../../../ombrel.ts'
import { changePage, type Page, readMeeting, shows, usePage } from '../page-state.ts'

type Run = Pick<FinalizeResult, 'generated' | 'reason'>

function finalize(id: string, options?: { force: true }): Promise<Run> {
  return ombrel.meetings.ensureFinalize(id, options).catch((): Run => ({ generated: false, reason: 'error' }))
}

/** Has the minutes of a meeting that was just opened written, should they be owed. */
export async function finalizeOpened(id: string): Promise<void> {
  const { meeting } = usePage.getState()
  if (!meeting) return
  const wasLive = isLive(meeting)
  if (!wasLive) usePage.setState({ isFinalizing: true })
  const { generated, reason } = await finalize(id)
  // A failure only matters where there is nothing to read.
  const failure = !wasLive && !meeting.summary && reason ? reason : null
  changePage(id, { isFinalizing: false, failure })
  if (generated) await readMeeting(id)
}

/** The core writes nothing while a meeting runs, nor in the place of what the local service has summarised itself. */
export function canRegenerate({ meeting, isFinalizing }: Page): boolean {
  return !isFinalizing && meeting !== null && !isLive(meeting) && meeting.finalizeSource !== 'claude'
}

/** A toast that offers it can outlast the page, so it names its meeting; without one it is the meeting that is shown. */
export async function regenerateSummary(id = usePage.getState().id): Promise<void> {
  if (!id) return
  showActionToast('Regenerating the summary…')
  const run = await runAgain(id, { force: true })
  if (run?.reason) showActionToast(MODEL_FAILURES[run.reason], 'error')
  else if (run?.generated) showActionToast('Summary regenerated.')
}

export async function retryFinalize(): Promise<void> {
  const { id } = usePage.getState()
  if (id) await runAgain(id)
}

/** null once the page shows another meeting. */
async function runAgain(id: string, options?: { force: true }): Promise<Run | null> {
  changePage(id, { failure: null, isFinalizing: true })
  const run = await finalize(id, options)
  changePage(id, { isFinalizing: false, failure: run.reason ?? null })
  if (run.generated && !run.reason) await readMeeting(id)
  return shows(id) ? run : null
}
