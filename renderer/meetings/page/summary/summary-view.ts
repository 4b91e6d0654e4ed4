import { isLive } from '../../../../src/shared/meetings/meeting-status.ts'
import type { Page } from '../page-state.ts'

/** Which of its faces the summary has. */
export function summaryView({ meeting, isFinalizing, failure, summaryEdit }: Page) {
  if (!meeting) return 'none'
  const hasSummary = Boolean(meeting.summary)
  if ((isFinalizing || meeting.summaryState === 'writing') && !hasSummary) return 'writing'
  if (isLive(meeting)) return hasSummary ? 'read-only' : 'after the meeting'
  if (summaryEdit) return 'editor'
  if (hasSummary) return 'summary'
  if (meeting.summaryTooShort) return 'too short'
  if (failure) return 'failed'
  return 'none'
}
