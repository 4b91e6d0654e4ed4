// Lists for a prompt what happened in the last week, and which meetings there were on the days that a question names.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { MeetingListItem } from '../../../shared/contract/meetings.ts'
import type { DateWindow } from '../../../shared/dates/date-window.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { isSensitive } from '../private-topics.ts'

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
export async function recentDays(news: MemoryEntry[]): Promise<string> {
  const meetings = await meetingsBetween(Date.now() - RECENT_MS, Number.POSITIVE_INFINITY, 30)
  const lines = [
    ...news.map(
      ({ updatedAt, type, description }) => `- ${dayOf(updatedAt)} ${type}: ${excerpt(description, 0, 100)}`,
    ),
    ...meetings
      .slice(0, MOST_RECENT_MEETINGS)
      .map((meeting) => `- ${dayOf(Date.parse(meeting.startedAt))} meeting: ${titleOf(meeting)}`),
  ]
  const fitting = lines.filter((_, at) => lines.slice(0, at + 1).join('\n').length < RECENT_CHARS)
  return fitting.length > 0 ? ['Recent (last 7 days):', ...fitting].join('\n') : ''
}

/** Lists the meetings of certain days. Empty when there were none. */
export async function meetingsInWindow({ from, to, hint }: DateWindow): Promise<string> {
  const meetings = (await meetingsBetween(from, to, 200)).slice(0, MOST_MEETINGS)
  if (meetings.length === 0) return ''
  const lines = meetings.map(
    (meeting) => `- ${dayOf(Date.parse(meeting.startedAt))} ${titleOf(meeting)} (${meeting.id})`,
  )
  return [`Meetings ${hint} (read_meeting has the details):`, ...lines].join('\n')
}

async function meetingsBetween(from: number, to: number, latest: number): Promise<MeetingListItem[]> {
  // Meetings are listed by the day in the name of their folder, which may come from another time zone and be a day
  // ahead.
  const lastDay = dayOf(Math.min(to, Date.now()) + DAY_MS)
  const meetings = await listMeetings(latest, lastDay)
  return meetings.filter(({ startedAt }) => {
    const start = Date.parse(startedAt)
    return start >= from && start <= to
  })
}
