// Decides which scheduled tasks are listed as reminders and which as routines, and words the time of each.

import type { Schedule, ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { CHINESE_WEEKDAYS, isWorkWeek, ordinal, WEEKDAYS } from '../../src/shared/dates/calendar-words.ts'
import { whenLabel } from '../../src/shared/dates/day-labels.ts'
import { timeOfMinutes } from '../../src/shared/dates/days.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { stateOf } from '../schedules/next-run-label.ts'

/**
 * Sorts ascending: next runs of 9 and 2 give 7, which is positive, so the 2 goes first.
 */
const bySoonest = (one: Schedule, other: Schedule) => one.nextRunAt - other.nextRunAt

const MISSED_SHOWN_MS = 7 * 24 * 60 * 60 * 1000

/** Whether a reminder came due within the last week but never rang, because Ombrel was closed then. */
export function wasMissed(task: Schedule, now: Date): boolean {
  // The comparison is strict, so a reminder drops out of the list exactly seven days after it was
  // due.
  return stateOf(task, now) === 'missed' && now.getTime() - task.nextRunAt < MISSED_SHOWN_MS
}

/** Returns the reminders that are still to come or were missed. Those that have rung or were paused are left out. */
export function reminders(tasks: Schedule[], now: Date): Schedule[] {
  // filter makes a new array, so sorting it in place leaves the caller's list, which comes from
  // the store, in its own order.
  return tasks
    .filter((task) => (task.spec.kind === 'once' && task.enabled) || wasMissed(task, now))
    .sort(bySoonest)
}

/**
 * Keeps paused routines, which can be resumed from their row. They are sorted by nextRunAt like
 * the others.
 */
export function routines(tasks: Schedule[]): Schedule[] {
  return tasks.filter(({ spec }) => spec.kind !== 'once').sort(bySoonest)
}

const TEXTS = {
  en: {
    afterMeeting: 'after this meeting',
    missed: (when: string) => `missed ${when}`,
    next: (when: string) => `next ${when}`,
    paused: 'paused',
    daily: 'daily',
    weekdays: 'weekdays',
    // The numbers are indexes into WEEKDAYS, where 0 is Sunday: [1, 3] gives "Mon/Wed".
    days: (days: number[]) => days.map((day) => WEEKDAYS[day]).join('/'),
    weekly: (day: number, time: string) => `${WEEKDAYS[day]} ${time} weekly`,
    monthly: (day: string, time: string) => `${day} ${time} monthly`,
    dayOfMonth: (day: number) => (day === -1 ? 'last day' : `day ${day}`),
    weekdayOfMonth: (place: number, day: number) => `${ordinal(place)} ${WEEKDAYS[day]}`,
    every: (days: number) => `every ${days}d`,
  },
  zh: {
    afterMeeting: '这场会议结束后',
    missed: (when: string) => `已错过 ${when}`,
    next: (when: string) => `下次 ${when}`,
    paused: '已暂停',
    daily: '每天',
    weekdays: '工作日',
    days: (days: number[]) => `每周${days.map((day) => CHINESE_WEEKDAYS[day]).join('、')}`,
    weekly: (day: number, time: string) => `每周${CHINESE_WEEKDAYS[day]} ${time}`,
    monthly: (day: string, time: string) => `每月${day} ${time}`,
    // The leading space separates the number from the text that `monthly` puts before it: "每月 15 号
    // 09:00". The last day needs none.
    dayOfMonth: (day: number) => (day === -1 ? '最后一天' : ` ${day} 号`),
    weekdayOfMonth: (place: number, day: number) =>
      `${place === -1 ? '最后一个' : `第 ${place} 个`}周${CHINESE_WEEKDAYS[day]}`,
    every: (days: number) => `每 ${days} 天`,
  },
}

export function timingLine(task: Schedule, now: Date, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  const { spec, enabled, nextRunAt, deferredFromAt } = task
  // A deferred task has no clock time to show, so the meeting takes its place. Otherwise, the time
  // comes from nextRunAt.
  const when = deferredFromAt ? texts.afterMeeting : whenLabel(nextRunAt, language, now)
  // This has to come before the check for 'once'. A missed reminder is of that kind too, and would
  // be shown with its bare time as if it were still to come.
  if (wasMissed(task, now)) return texts.missed(when)
  if (spec.kind === 'once') return when
  return `${rhythm(spec, language)} · ${enabled ? texts.next(when) : texts.paused}`
}

/** Says how often a routine runs: "weekdays 09:00", "Mon/Wed 09:00", "last Fri 17:00 monthly". */
function rhythm(spec: Exclude<ScheduleSpec, { kind: 'once' }>, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  // The time is passed as minutes since midnight: 8:05 is 8 * 60 + 5 = 485, shown as "08:05".
  const time = timeOfMinutes(spec.hh * 60 + spec.mm)
  switch (spec.kind) {
    case 'daily':
      return `${daysText(spec.days, language)} ${time}`
    case 'weekly':
      return texts.weekly(spec.dow, time)
    case 'monthly': {
      // A monthly spec has either `nth` with a weekday or a `day`, and the presence of `nth` tells
      // them apart. An nth of -1 with dow 5 gives "last Fri"; a day of 15 gives "day 15".
      const day = 'nth' in spec ? texts.weekdayOfMonth(spec.nth, spec.dow) : texts.dayOfMonth(spec.day)
      return texts.monthly(day, time)
    }
    case 'every':
      return `${texts.every(spec.n)} ${time}`
  }
}

function daysText(days: number[] | undefined, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  // A missing list and an empty one both mean every day.
  if (!days?.length) return texts.daily
  return isWorkWeek(days) ? texts.weekdays : texts.days(days)
}
