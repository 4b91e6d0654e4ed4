import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { monthYear } from '../../../src/shared/dates/day-labels.ts'
import { daysFromToday } from '../../../src/shared/dates/due-dates.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'

interface DateGroup {
  label: string
  meetings: MeetingListItem[]
}

/** Groups meetings under labels such as "Yesterday" or "This week". Their order stays as it is. */
export function groupByDate(meetings: MeetingListItem[], language: InterfaceLanguage): DateGroup[] {
  const now = new Date()
  const groups: DateGroup[] = []
  for (const meeting of meetings) {
    const label = dateLabel(meeting.startedAt, language, now)
    const last = groups.at(-1)
    if (last?.label === label) last.meetings.push(meeting)
    else groups.push({ label, meetings: [meeting] })
  }
  return groups
}

const TEXTS = {
  en: { earlier: 'Earlier', today: 'Today', yesterday: 'Yesterday', thisWeek: 'This week' },
  zh: { earlier: '更早', today: '今天', yesterday: '昨天', thisWeek: '最近一周' },
}

function dateLabel(startedAt: string, language: InterfaceLanguage, now: Date): string {
  const { earlier, today, yesterday, thisWeek } = TEXTS[language]
  const start = new Date(startedAt)
  if (Number.isNaN(start.getTime())) return earlier
  const days = daysFromToday(localDateStamp(start), now)
  if (days >= 0) return today
  if (days === -1) return yesterday
  return days > -7 ? thisWeek : monthYear(start, language)
}
