// Writes the minutes of a meeting, the Markdown document that users copy or save: title, participants, summary and action items.

import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { shortDate, timeSpan } from '../../../../src/shared/dates/day-labels.ts'
import { notesWithoutImages } from '../../../../src/shared/meetings/note-images.ts'
import { plainSummary, stripAnchors } from '../../../../src/shared/meetings/summary-anchors.ts'
import { localDateStamp } from '../../../../src/shared/text.ts'
import { type ActionCandidate, actionItemsMarkdown } from '../actions/action-candidates.ts'

/** Returns the day and time of a meeting, such as "Sep 29, 09:05 – 09:40". */
export function meetingTime({ startedAt, endedAt }: MeetingRecord): string {
  return [shortDate(startedAt), timeSpan(startedAt, endedAt)].filter(Boolean).join(', ')
}

/** If `notes` is null, the minutes are for other people, and contain neither the user's notes nor the key takeaways. */
export function minutesMarkdown(
  meeting: MeetingRecord,
  candidates: ActionCandidate[],
  checked: Set<string>,
  notes: string | null,
): string {
  const { title, participants, remember } = meeting
  const lines = [`# ${title}`, '', meetingTime(meeting)]
  if (participants.length) lines.push(`Participants: ${participants.join(', ')}`)
  const add = (heading: string, text: string) => text && lines.push('', `## ${heading}`, '', text)

  add('Summary', plainSummary(meeting.summary?.trim() ?? ''))
  add('Action items', actionItemsMarkdown(candidates, checked))
  if (notes === null) return `${lines.join('\n')}\n`
  add('My notes', notesWithoutImages(notes.trim()))
  add('Key takeaways', remember.map((takeaway) => `- ${stripAnchors(takeaway)}`).join('\n'))
  return `${lines.join('\n')}\n`
}

/** Returns the name without an extension. */
export function minutesFilename({ startedAt, title }: MeetingRecord): string {
  const start = new Date(startedAt)
  return Number.isNaN(start.getTime()) ? title : `${localDateStamp(start)} ${title}`
}
