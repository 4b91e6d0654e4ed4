import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { monthYear } from '../../../src/shared/day-labels.ts'

const DAY_MS = 24 * 60 * 60 * 1000

interface DateGroup {
  label: string
  meetings: MeetingListItem[]
}

/** Puts neighbours of the same time under one label; the order stays as it is. */
export function groupByDate(meetings: MeetingListItem[], now = new Date()): DateGroup[] {
  const groups: DateGroup[] = []
  for (const meeting of meetings) {
    const label = dateLabel(meeting.startedAt, now)
    const last = groups.at(-1)
    if (last?.label === label) last.meetings.push(meeting)
    else groups.push({ label, meetings: [meeting] })
  }
  return groups
}

function dateLabel(startedAt: string, now: Date): string {
  const start = new Date(startedAt)
  if (Number.isNaN(start.getTime())) return 'Earlier'
  // Rounded, because a day on which the clocks change is an hour longer or shorter.
  const days = Math.round((midnight(now) - midnight(start)) / DAY_MS)
  if (days <= 0) return 'Today'
  if (days === 1) return 'Yesterday'
  return days < 7 ? 'This week' : monthYear(start)
}

const midnight = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime()
