// The text in the list of scheduled tasks that says when a task runs next, or why it doesn't run.

import type { Schedule, ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { isWorkWeek } from '../../src/shared/dates/calendar-words.ts'
import { shortDateIn, shortWeekday, timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { dayOf, shiftDay } from '../../src/shared/dates/days.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

/** Only a task that runs once can be "missed" or "done". */
export type TaskState = 'running' | 'paused' | 'missed' | 'done'

/**
 * An enabled task counts as running whatever its times are, and a repeating one that is off is
 * simply paused. Only for a one-off that is off do the times matter.
 */
export function stateOf({ spec, enabled, lastRunAt, nextRunAt }: Schedule, now: Date): TaskState {
  if (enabled) return 'running'
  if (spec.kind !== 'once') return 'paused'
  // Has to come before the look at the clock: a reminder that has rung also has a nextRunAt in the
  // past and would otherwise be called missed.
  if (lastRunAt) return 'done'
  return nextRunAt <= now.getTime() ? 'missed' : 'paused'
}

const TEXTS = {
  en: {
    paused: 'Paused',
    done: 'Done',
    missed: 'Missed',
    once: 'Once',
    today: 'Today',
    tomorrow: 'Tomorrow',
    afterMeeting: 'After this meeting',
    daily: 'daily',
    weekdays: 'weekdays',
    someDays: (days: number) => `${days}d/week`,
    weekly: 'weekly',
    monthly: 'monthly',
    every: (days: number) => `every ${days} days`,
  },
  zh: {
    paused: '已暂停',
    done: '已完成',
    missed: '已错过',
    once: '一次',
    today: '今天',
    tomorrow: '明天',
    afterMeeting: '这场会议结束后',
    daily: '每天',
    weekdays: '工作日',
    someDays: (days: number) => `每周 ${days} 天`,
    weekly: '每周',
    monthly: '每月',
    every: (days: number) => `每 ${days} 天`,
  },
}

/** Returns texts such as "Tomorrow 08:05 · daily", "Once — Nov 3 09:00" or "Paused". */
export function nextRunLabel(task: Schedule, now: Date, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  const { spec, nextRunAt, deferredFromAt } = task
  const time = timeOfDay(new Date(nextRunAt))
  const state = stateOf(task, now)
  // A missed one-off names the day and time at which it should have run.
  if (state === 'missed') return `${texts.missed} — ${dayWord(task, now, language)} ${time}`
  if (state !== 'running') return texts[state]
  // While a run is deferred, its planned day and time are left out, but the cadence still follows:
  // "After this meeting · every 3 days".
  const when = deferredFromAt ? texts.afterMeeting : `${dayWord(task, now, language)} ${time}`
  return spec.kind === 'once' ? `${texts.once} — ${when}` : `${when} · ${cadence(spec, language)}`
}

function dayWord({ spec, nextRunAt }: Schedule, now: Date, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  // Days are compared as YYYY-MM-DD texts, which sort in the order of the calendar.
  const [day, today] = [dayOf(nextRunAt), dayOf(now.getTime())]
  if (day === today) return texts.today
  const date = shortDateIn(language, nextRunAt)
  // One-offs get a date for any day but today. This also keeps a missed day from reaching the test
  // for this week, which has no lower bound and would turn it into a bare weekday.
  if (spec.kind === 'once') return date
  if (day === shiftDay(today, 1)) return texts.tomorrow
  // "Thursday" alone would be taken for the next one, so later days are written as a date.
  const isThisWeek = day < shiftDay(today, 7)
  // Seen from Tuesday 29 September, 3 October is four days off and reads "Sat", while 6 October is
  // seven days off and reads "Oct 6".
  return isThisWeek ? shortWeekday(new Date(nextRunAt), language) : date
}

function cadence(spec: Exclude<ScheduleSpec, { kind: 'once' }>, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  if (spec.kind === 'every') return texts.every(spec.n)
  // A daily task without a list of days, or with an empty one, runs every day. The kinds daily,
  // weekly and monthly double as keys of TEXTS, so a renamed kind needs a renamed key.
  if (spec.kind !== 'daily' || !spec.days?.length) return texts[spec.kind]
  return isWorkWeek(spec.days) ? texts.weekdays : texts.someDays(spec.days.length)
}
