import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { counted } from '../../../src/shared/counts.ts'
import { weekdayAndDate } from '../../../src/shared/dates/day-labels.ts'
import { atLocal, dayOf, shiftDay } from '../../../src/shared/dates/days.ts'
import { daysFromToday } from '../../../src/shared/dates/due-dates.ts'
import { eventEnd, eventStart, lastDayOf, lastsForDays } from '../../../src/shared/dates/event-times.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'

export interface DayGroup {
  /** YYYY-MM-DD, local. */
  day: string
  label: string
  events: CalendarEvent[]
}

/** The calendar is read for a week, so later days of a long holiday would stand there alone. */
const DAYS_AHEAD = 7

/**
 * Groups the events that are not over yet by their days. Those of several days are listed under each, from today on, and one that
 * began last night under today.
 */
export function groupByDay(
  events: CalendarEvent[],
  now = new Date(),
  language: InterfaceLanguage,
): DayGroup[] {
  const groups = new Map<string, DayGroup>()
  for (const event of events) {
    const start = eventStart(event)
    if (!Number.isFinite(start) || eventEnd(event) <= now.getTime()) continue
    for (const day of daysOf(event, dayOf(now.getTime()))) {
      const label = dayName(new Date(atLocal(day)), daysFromToday(day, now), language)
      const group = groups.get(day) ?? { day, label, events: [] }
      group.events.push(event)
      groups.set(day, group)
    }
  }
  return [...groups.values()].sort((one, other) => one.day.localeCompare(other.day))
}

function daysOf(event: CalendarEvent, today: string): string[] {
  const first = dayOf(Math.max(eventStart(event), atLocal(today)))
  const week = Array.from({ length: DAYS_AHEAD + 1 }, (_, ahead) => shiftDay(today, ahead))
  return [first, ...week.filter((day) => day > first && day <= lastDayOf(event))]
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
  // On the other days of a holiday there may be no meeting.
  const more = textIn(language, {
    en: `${count > 0 ? counted(count, 'more meeting') : 'All day'} · ${days.join(', ')}`,
    zh: `${count > 0 ? `还有 ${count} 场会议` : '全天'} · ${days.join('、')}`,
  })
  return {
    shown: groups.slice(0, groups.length - hidden.length),
    more: hidden.length > 0 ? more : null,
  }
}
