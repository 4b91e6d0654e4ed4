import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { fullDate, timeOfDay } from '../../shared/dates/day-labels.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { everybodyIn } from '../../shared/meetings/everybody.ts'
import { plainSummary, stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { meetingForOthers } from './meeting-for-others.ts'
import type { Snapshot } from './page-snapshot.ts'
import { senderNameFor } from './sender-name.ts'
import { isTooLong } from './share-limits.ts'
import { sharedTranscript } from './shared-transcript.ts'

const TOO_LONG: Texts = {
  en: 'This recap is over the 512 KB sharing limit.',
  zh: '这份纪要超过了 512 KB 的分享上限。',
}
const TOO_LONG_WITH_TRANSCRIPT: Texts = {
  en: 'With the transcript this recap is over the 512 KB limit — share it without the transcript.',
  zh: '加上转写，这份纪要超过了 512 KB 的上限——请去掉转写再分享。',
}

/**
 * Returns a simple recap of a meeting: its summary, its action items and, if wanted, the user's notes and the
 * transcript. Throws a sentence for the user if the recap is too long.
 */
export async function meetingSnapshot(
  id: string,
  includeNotes: boolean,
  includeTranscript: boolean,
): Promise<Snapshot> {
  const { meeting, notes } = await meetingForOthers(id, includeNotes)
  const userName = await senderNameFor(id)
  const parts = [
    `# ${meeting.title}`,
    whenAndWho(meeting, userName),
    section('Summary', plainSummary(meeting.summary?.trim() ?? '')),
    section('Action items', asList(meeting.actionItems)),
    section('Waiting on', asList(meeting.waitingOn)),
    section('Follow-ups', asList(meeting.followUps)),
    section('Notes', notes),
    includeTranscript && section('Transcript', sharedTranscript(meeting, userName)),
  ]
  const markdown = `${parts.filter(Boolean).join('\n\n')}\n`
  if (isTooLong(markdown)) {
    throw new ErrorForUser(includeTranscript ? TOO_LONG_WITH_TRANSCRIPT : TOO_LONG)
  }
  return { title: meeting.title, markdown, assets: [] }
}

function whenAndWho({ startedAt, participants }: MeetingRecord, userName: string): string {
  const start = new Date(startedAt)
  const when = Number.isNaN(start.getTime()) ? '' : `${fullDate(start)}, ${timeOfDay(start)}`
  const who = everybodyIn(participants, userName).join(', ')
  const known = [when, who].filter(Boolean)
  return known.length > 0 ? `_${known.join(' · ')}_` : ''
}

function section(heading: string, content: string): string {
  return content && `## ${heading}\n\n${content}`
}

function asList(items: string[]): string {
  const lines = items.map((item) => stripAnchors(item).trim()).filter(Boolean)
  return lines.map((line) => `- ${line}`).join('\n')
}
