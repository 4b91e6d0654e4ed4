import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { counted } from '../../../src/shared/counts.ts'
import { weekdayAndDate } from '../../../src/shared/dates/day-labels.ts'
import { daysFromToday } from '../../../src/shared/dates/due-dates.ts'
import { eventEnd, eventLocalDate, lastsForDays } from '../../../src/shared/dates/event-times.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'

interface DayGroup {
  /** YYYY-MM-DD, local. */
  day: string
  label: string
  events: CalendarEvent[]
}

/** Groups the events that are not over yet by their days. Events that began on an earlier day are listed under today. */
export function groupByDay(
  events: CalendarEvent[],
  now = new Date(),
  language: InterfaceLanguage,
): DayGroup[] {
  const groups = new Map<string, DayGroup>()
  for (const event of events) {
    const begun = eventLocalDate(event.startISO)
    if (!begun || eventEnd(event) <= now.getTime()) continue
    const start = localDateStamp(begun) < localDateStamp(now) ? now : begun
    const day = localDateStamp(start)
    const group = groups.get(day) ?? {
      day,
      label: dayName(start, daysFromToday(day, now), language),
      events: [],
    }
    group.events.push(event)
    groups.set(day, group)
  }
  return [...groups.values()].sort((one, other) => one.day.localeCompare(other.day))
}

function dayName(date: Date, daysFromToday: number, language: InterfaceLanguage): string {
  if (daysFromToday === 0) return textIn(language, { en: 'Today', zh: '今天' })
  if (daysFromToday === 1) return textIn(language, { en: 'Tomorrow', zh: '明天' })
  return weekdayAndDate(date, language)
}

const meetingsOf = (group: DayGroup) => group.events.filter((event) => !lastsForDays(event))

/**
 * Returns the days up to the first one with a meeting, and a line that sums up the rest; null if there is no rest. Events that last
 * for whole days are not counted as meetings.
 */
export function collapse(
  groups: DayGroup[],
  language: InterfaceLanguage,
): { shown: DayGroup[]; more: string | null } {
  const firstWithMeeting = groups.findIndex((group) => meetingsOf(group).length > 0)
  const hidden = groups.slice(Math.max(0, firstWithMeeting) + 1)
  const count = hidden.flatMap(meetingsOf).length
  const days = hidden.map(({ label }) => label.split(' · ')[0])
  const more = textIn(language, {
    en: `${counted(count, 'more meeting')} · ${days.join(', ')}`,
    zh: `还有 ${count} 场会议 · ${days.join('、')}`,
  })
  return {
    shown: groups.slice(0, groups.length - hidden.length),
    more: hidden.length > 0 ? more : null,
  }
}
