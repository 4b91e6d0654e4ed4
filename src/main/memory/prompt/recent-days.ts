// Lists for a prompt what happened in the last week, and which meetings there were on the days that a question names.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { MeetingListItem } from '../../../shared/contract/meetings.ts'
import type { DateWindow } from '../../../shared/dates/date-window.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { mayQuoteMail } from '../../../shared/memory-source.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { mayMeetingQuoteMail } from '../../meetings/meeting-marks.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { resolveSummary } from '../../meetings/summary/summary-source.ts'
import { factLine } from '../fact-line.ts'
import { isSensitive } from '../private-topics.ts'
import { fittingFirst, partOf } from './fitting-first.ts'
import { NOTHING, type PromptPart } from './prompt-part.ts'

const DAY_MS = 86_400_000
const RECENT_MS = 7 * DAY_MS
const RECENT_CHARS = 700
const MOST_MEMORIES = 4
const MOST_RECENT_MEETINGS = 3
const MOST_MEETINGS = 4

const titleOf = (meeting: MeetingListItem) => excerpt(inOneLine(meeting.title), 0, 80)

/**
 * Returns the memories of the last seven days about decisions, projects and the user. `shown` are memories that the prompt already
 * has.
 */
export function recentNews(memories: MemoryEntry[], shown: MemoryEntry[]): MemoryEntry[] {
  const since = Date.now() - RECENT_MS
  return memories
    .filter((memory) => memory.updatedAt >= since && memory.status !== 'provisional' && !isSensitive(memory))
    .filter(({ type }) => ['decision', 'project', 'user'].includes(type))
    .slice(0, MOST_MEMORIES)
    .filter((memory) => !shown.includes(memory))
}

/** Lists these memories and the latest meetings of the last seven days. */
export async function recentDays(news: MemoryEntry[], withMail: boolean): Promise<PromptPart> {
  const meetings = await meetingsBetween(
    { from: Date.now() - RECENT_MS, to: Number.POSITIVE_INFINITY },
    30,
    withMail,
  )
  const lines = [
    ...news.map(
      (memory) =>
        `- ${dayOf(memory.updatedAt)} ${memory.type}: ${factLine(memory, excerpt(memory.description, 0, 100))}`,
    ),
    ...meetings
      .slice(0, MOST_RECENT_MEETINGS)
      .map((meeting) => `- ${dayOf(Date.parse(meeting.startedAt))} meeting: ${titleOf(meeting)}`),
  ]
  const fitting = lines.filter((_, at) => lines.slice(0, at + 1).join('\n').length < RECENT_CHARS)
  if (fitting.length === 0) return NOTHING
  const shown = meetings.slice(0, fitting.slice(news.length).length)
  const earlier = meetings.length - shown.length
  const more = earlier > 0 ? [`- and ${earlier} earlier meetings (list_recent_meetings has them)`] : []
  return {
    text: ['Recent (last 7 days):', ...fitting, ...more].join('\n'),
    quotesMail: news.some(mayQuoteMail) || shown.some(({ id }) => mayMeetingQuoteMail(id)),
  }
}

/** Lists the meetings of certain days. Empty when there were none. */
export async function meetingsInWindow(
  window: DateWindow,
  question: string,
  withMail: boolean,
): Promise<PromptPart> {
  const meetings = await meetingsBetween(window, 200, withMail)
  if (meetings.length === 0) return NOTHING
  const shown = (await fittingFirst(question, meetings, textOf)).slice(0, MOST_MEETINGS)
  const lines = shown.map(
    (meeting) => `- ${dayOf(Date.parse(meeting.startedAt))} ${titleOf(meeting)} (${meeting.id})`,
  )
  const part = partOf(meetings.length, lines.length)
  const others = part && 'list_recent_meetings has all; '
  const heading = `Meetings ${window.hint} (${part}${others}read_meeting has the details):`
  return {
    text: [heading, ...lines].join('\n'),
    quotesMail: shown.some(({ id }) => mayMeetingQuoteMail(id)),
  }
}

function textOf({ id, wiki, title, participants }: MeetingListItem): string {
  const { summary = '', actionItems, waitingOn, followUps } = resolveSummary(id, wiki)
  return [title, ...participants, summary, ...actionItems, ...waitingOn, ...followUps].join(' ')
}

/** Without mail, those are left out into which the assistant has written something that may repeat one. */
async function meetingsBetween(
  { from, to }: Pick<DateWindow, 'from' | 'to'>,
  latest: number,
  withMail: boolean,
): Promise<MeetingListItem[]> {
  // Meetings are listed by the day in the name of their folder, which may come from another time zone and be a day
  // ahead.
  const lastDay = dayOf(Math.min(to, Date.now()) + DAY_MS)
  const meetings = await listMeetings(latest, lastDay)
  return meetings.filter(({ id, startedAt }) => {
    const start = Date.parse(startedAt)
    return start >= from && start <= to && (withMail || !mayMeetingQuoteMail(id))
  })
}
