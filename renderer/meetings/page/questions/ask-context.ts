// Collects what a model needs to answer questions about a meeting.

import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { notesWithoutImages } from '../../../../src/shared/meetings/note-images.ts'
import { keyPointsFirst, stripMoments } from '../../../../src/shared/meetings/summary-anchors.ts'
import { withoutRevisions } from '../../../../src/shared/meetings/summary-revisions.ts'
import { transcriptMarkdown } from '../../../../src/shared/meetings/transcript-markdown.ts'

export interface AskedMeeting {
  title: string
  summary?: string
  notes: string
  /** The transcript, with one entry for each time that somebody speaks. */
  said: string[]
}

export function askedMeeting(meeting: MeetingRecord, notes: string): AskedMeeting {
  const { title, summary, segments, transcriptRaw } = meeting
  const said =
    segments.length > 0 ? segments.map((segment) => transcriptMarkdown([segment])) : transcriptRaw.split('\n')
  return { title, summary, notes, said }
}

/** Writes the text about the meeting that a model gets. `said` is the transcript, or a part of it. */
export function askContext({ title, summary, notes }: AskedMeeting, said: string): string {
  const summed = summary ? `SUMMARY: ${keyPointsFirst(stripMoments(summary))}\n` : ''
  const written = notesWithoutImages(withoutRevisions(notes).trim())
  return `MEETING: ${title}\n${summed}TRANSCRIPT:\n${said}${written && `\n\nMY NOTES:\n${written}`}`
}
