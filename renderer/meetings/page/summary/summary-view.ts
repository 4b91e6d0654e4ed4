import { isLive } from '../../../../src/shared/meetings/meeting-status.ts'
import type { Page } from '../page-state.ts'

/** Decides what is shown in the place of the summary. */
export function summaryView({ meeting, isAwaitingSummary, failure, summaryEdit }: Page) {
  if (!meeting) return 'none'
  const hasSummary = Boolean(meeting.summary)
  if ((isAwaitingSummary || meeting.summaryState === 'writing') && !hasSummary) return 'writing'
  if (isLive(meeting)) return hasSummary ? 'read-only' : 'after the meeting'
  if (summaryEdit) return 'editor'
  if (hasSummary) return 'summary'
  if (meeting.summaryTooShort) return 'too short'
  if (failure) return 'failed'
  return 'none'
}
