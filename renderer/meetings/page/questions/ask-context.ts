// What a question about the meeting is answered from.

import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { notesWithoutImages } from '../../../../src/shared/meetings/note-images.ts'
import { plainSummary } from '../../../../src/shared/meetings/summary-anchors.ts'
import { transcriptMarkdown } from '../../../../src/shared/meetings/transcript-markdown.ts'

export interface AskedMeeting {
  title: string
  summary?: string
  notes: string
  /** What was said, speaker by speaker. */
  said: string[]
}

export function askedMeeting(meeting: MeetingRecord, notes: string): AskedMeeting {
  const { title, summary, segments, transcriptRaw } = meeting
  const said =
    segments.length > 0 ? segments.map((segment) => transcriptMarkdown([segment])) : transcriptRaw.split('\n')
  return { title, summary, notes, said }
}

/** `said` may be a part of it. */
export function askContext({ title, summary, notes }: AskedMeeting, said: string): string {
  const minutes = summary ? `SUMMARY: ${plainSummary(summary)}\n` : ''
  const written = notesWithoutImages(notes.trim())
  return `MEETING: ${title}\n${minutes}TRANSCRIPT:\n${said}${written && `\n\nMY NOTES:\n${written}`}`
}
