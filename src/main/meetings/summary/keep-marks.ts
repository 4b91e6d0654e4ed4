import { withMarksOf } from '../../../shared/meetings/lost-marks.ts'
import { stripMoments } from '../../../shared/meetings/summary-anchors.ts'
import { resolveSummary } from './summary-source.ts'

/**
 * Returns a text that repeats what the summary of a meeting says, with the marks of what only the user's notes say. Earlier
 * versions and models copy it without them, and the text may be shared.
 */
export function withMarksOfMeeting(id: string, text: string): string {
  const { summary = '', actionItems, waitingOn, followUps } = resolveSummary(id)
  const items = [...actionItems, ...waitingOn, ...followUps].map((item) => `- ${item}`)
  return withMarksOf(stripMoments([summary, ...items].join('\n')), text)
}
