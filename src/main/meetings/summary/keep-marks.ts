import { withMarksOf } from '../../../shared/meetings/lost-marks.ts'
import { privateMark, stripMoments } from '../../../shared/meetings/summary-anchors.ts'
import { resolveSummary } from './summary-source.ts'

/**
 * Returns a text that repeats what the summary of a meeting says, with the marks of what isn't for other people. Earlier
 * versions and models copy it without them, and the text may be shared.
 */
export function withMarksOfMeeting(id: string, text: string): string {
  const { summary = '', actionItems, waitingOn, followUps, remember } = resolveSummary(id)
  const items = [...actionItems, ...waitingOn, ...followUps, ...remember].map((item) => `- ${item}`)
  return withMarksOf(stripMoments([summary, ...items].join('\n')), text)
}

/**
 * A line of a list that a model reads, such as a promise or a to-do. If the minutes of the meeting from which it is have it only for the
 * user, it ends with their mark. `shown` is the text as it stands in the list.
 */
export function lineFromMeeting(id: string | undefined, text: string, shown = text): string {
  const mark = id && privateMark(withMarksOfMeeting(id, `- ${text}`))
  return mark ? `${shown} ${mark}` : shown
}
