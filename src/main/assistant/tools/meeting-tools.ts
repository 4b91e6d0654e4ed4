// The meetings as the assistant reads them.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import { anchorsToPlain } from '../../../shared/summary-anchors.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { number, trimmed } from '../../../shared/untrusted.ts'
import { isSafeId } from '../../meetings/meeting-folders.ts'
import { getMeeting, listMeetings } from '../../meetings/meeting-store.ts'
import { transcriptForModel } from '../../minutes/model-transcript.ts'
import { quoteOthers } from '../quote-others.ts'
import { did, didNot, type Tool } from './tool.ts'

const LISTED = 10
const MOST_LISTED = 50
const EXCERPT_CHARS = 2000

export const MEETING_NOT_FOUND = 'Meeting not found — check the id with list_recent_meetings.'
const status = { en: 'Looking through your meetings…', zh: '正在查看会议记录…' }

export const listRecentMeetings: Tool = {
  name: 'list_recent_meetings',
  description: "List the user's recent recorded meetings (title, date, id).",
  parameters: {
    type: 'object',
    properties: { limit: { type: 'number', description: 'Max meetings, default 10' } },
  },
  status,
  writes: false,
  async run({ limit }) {
    const wanted = number(limit) || LISTED
    const meetings = await listMeetings(Math.min(MOST_LISTED, Math.max(1, Math.floor(wanted))))
    if (meetings.length === 0) return did('No recorded meetings yet.')
    const lines = meetings.map(
      ({ id, title, startedAt }) => `- ${inOneLine(title)} — ${startedAt || 'unknown time'} (id: ${id})`,
    )
    return did(lines.join('\n'))
  },
}

export const readMeeting: Tool = {
  name: 'read_meeting',
  description:
    'Read one meeting by id: its summary, action items, and follow-ups (or a transcript excerpt when no summary exists).',
  parameters: {
    type: 'object',
    properties: { id: { type: 'string', description: 'Meeting id from list_recent_meetings' } },
    required: ['id'],
  },
  status,
  writes: false,
  async run({ id }, turn) {
    const meeting = await findMeeting(id)
    if (!meeting) return didNot(MEETING_NOT_FOUND)
    const isUnsummarized = !meeting.summary?.trim() && meeting.transcriptRaw.trim() !== ''
    if (isUnsummarized) turn.isTainted = true
    return did([minutesOf(meeting), isUnsummarized && beginningOf(meeting)].filter(Boolean).join('\n\n'))
  },
}

/** Null also for what is no id at all. */
export async function findMeeting(given: unknown): Promise<MeetingRecord | null> {
  const id = trimmed(given)
  return isSafeId(id) ? getMeeting(id) : null
}

function minutesOf(meeting: MeetingRecord): string {
  const { title, startedAt, summary = '', actionItems = [], waitingOn = [], followUps = [] } = meeting
  const sections = [
    ['Summary', summary.trim()],
    ['Action items', asList(actionItems)],
    ['Waiting on others', asList(waitingOn)],
    ['Follow-ups', asList(followUps)],
  ]
  return [
    `# ${inOneLine(title)}\nStarted: ${startedAt || 'unknown'}`,
    ...sections
      .filter(([, text]) => text)
      .map(([heading, text]) => `## ${heading}\n${anchorsToPlain(text!)}`),
  ].join('\n\n')
}

function asList(items: string[]): string {
  return items.map((item) => `- ${item}`).join('\n')
}

function beginningOf(meeting: MeetingRecord): string {
  const beginning = excerpt(transcriptForModel(meeting).trim(), 0, EXCERPT_CHARS)
  return `## Transcript (excerpt)\n${quoteOthers(beginning)}`
}
