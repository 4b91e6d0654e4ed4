// Requests the summary of a meeting from the core: if it is missing, or again in place of the one that is there.

import type { FinalizeResult } from '../../../../src/shared/contract/meetings.ts'
import { isLive } from '../../../../src/shared/meetings/meeting-status.ts'
import { MODEL_FAILURES } from '../../../../src/shared/model-failure.ts'
import { showActionToast } from '../../../app/toast.tsx'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { changePage, type Page, readMeeting, shows, usePage } from '../page-state.ts'

const TEXTS = {
  en: {
    running: 'Regenerating the summary…',
    done: 'Summary regenerated.',
    signedOut: "Couldn't regenerate — sign in to Ombrel first.",
    failed: "Couldn't regenerate the summary — try again.",
  },
  zh: {
    running: '正在重写纪要…',
    done: '纪要已重写。',
    signedOut: '没能重写——请先登录 Ombrel。',
    failed: '没能重写纪要——请再试一次。',
  },
}

type Run = Pick<FinalizeResult, 'generated' | 'reason'>

function request(id: string, options?: { force: true }): Promise<Run> {
  return ombrel.meetings.ensureFinalize(id, options).catch((): Run => ({ generated: false, reason: 'error' }))
}

/** Has the summary of the opened meeting written, if it is missing. */
export async function ensureSummary(id: string): Promise<void> {
  const { meeting } = usePage.getState()
  if (!meeting) return
  const wasLive = isLive(meeting)
  if (!wasLive) usePage.setState({ isAwaitingSummary: true })
  const { generated, reason } = await request(id)
  // If there is a summary already, a failure isn't worth mentioning.
  const failure = !wasLive && !meeting.summary && reason ? reason : null
  changePage(id, { isAwaitingSummary: false, failure })
  if (generated) await readMeeting(id)
}

/** Whether the summary can be written again: not while the meeting is running, nor if the local service has written the summary. */
export function canRegenerate({ meeting, isAwaitingSummary }: Page): boolean {
  return !isAwaitingSummary && meeting !== null && !isLive(meeting) && meeting.finalizeSource !== 'claude'
}

/**
 * Has the summary written again. A toast that offers this can be pressed after its page was left, and therefore passes the id.
 * Without an id, the shown meeting is meant.
 */
export async function regenerateSummary(id = usePage.getState().id): Promise<void> {
  if (!id) return
  const language = languageNow()
  const texts = TEXTS[language]
  showActionToast(texts.running)
  const run = await requestAgain(id, { force: true })
  if (run?.reason === 'auth') showActionToast(texts.signedOut, 'error')
  else if (run?.reason === 'error') showActionToast(texts.failed, 'error')
  else if (run?.reason) showActionToast(MODEL_FAILURES[run.reason][language], 'error')
  else if (run?.generated) showActionToast(texts.done)
}

export async function retrySummary(): Promise<void> {
  const { id } = usePage.getState()
  if (id) await requestAgain(id)
}

/** Returns null if the page shows another meeting by the end. */
async function requestAgain(id: string, options?: { force: true }): Promise<Run | null> {
  changePage(id, { failure: null, isAwaitingSummary: true })
  const run = await request(id, options)
  changePage(id, { isAwaitingSummary: false, failure: run.reason ?? null })
  if (run.generated && !run.reason) await readMeeting(id)
  return shows(id) ? run : null
}
