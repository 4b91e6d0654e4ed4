import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { monthYear } from '../../../src/shared/dates/day-labels.ts'
import { daysFromToday } from '../../../src/shared/dates/due-dates.ts'
import { localDateStamp } from '../../../src/shared/text.ts'

interface DateGroup {
  label: string
  meetings: MeetingListItem[]
}

/** Groups meetings under labels such as "Yesterday" or "This week". Their order stays as it is. */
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
  const days = daysFromToday(localDateStamp(start), now)
  if (days >= 0) return 'Today'
  if (days === -1) return 'Yesterday'
  return days > -7 ? 'This week' : monthYear(start)
}
