/*
 * Checks how schedules are worded in both languages, and which of them are listed and in what
 * order. The tests run against a fixed time, 10:00 on 29 September 2026 (month 8 counts from
 * zero), so words such as "tomorrow" stay the same.
 */
import { expect, test } from 'vitest'
import type { Schedule, ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { reminders, routines, timingLine } from './schedule-words.ts'

const now = new Date(2026, 8, 29, 10, 0)
const at9 = { hh: 9, mm: 0 }
/**
 * `more` is spread last, so a test can override any default, including the next run.
 */
const task = (spec: ScheduleSpec, more: Partial<Schedule> = {}): Schedule => ({
  id: '1',
  title: 'Pay rent',
  instruction: 'Remind me: Pay rent',
  origin: 'user',
  spec,
  enabled: true,
  createdAt: 0,
  nextRunAt: new Date(2026, 8, 30, 9, 0).getTime(),
  ...more,
})

// Each row holds a spec and its rhythm in English and Chinese. Weekday 0 is Sunday and 5 is
// Friday; -1 means the last one in the month.
test.each<[ScheduleSpec, string, string]>([
  [{ kind: 'daily', ...at9 }, 'daily 09:00', '每天 09:00'],
  [{ kind: 'daily', ...at9, days: [1, 2, 3, 4, 5] }, 'weekdays 09:00', '工作日 09:00'],
  [{ kind: 'daily', ...at9, days: [1, 3] }, 'Mon/Wed 09:00', '每周一、三 09:00'],
  [{ kind: 'weekly', ...at9, dow: 5 }, 'Fri 09:00 weekly', '每周五 09:00'],
  [{ kind: 'monthly', hh: 17, mm: 0, nth: -1, dow: 5 }, 'last Fri 17:00 monthly', '每月最后一个周五 17:00'],
  [{ kind: 'monthly', ...at9, nth: 2, dow: 0 }, '2nd Sun 09:00 monthly', '每月第 2 个周日 09:00'],
  [{ kind: 'monthly', hh: 8, mm: 5, day: -1 }, 'last day 08:05 monthly', '每月最后一天 08:05'],
  [{ kind: 'monthly', ...at9, day: 15 }, 'day 15 09:00 monthly', '每月 15 号 09:00'],
  [{ kind: 'every', ...at9, n: 3, anchor: 0 }, 'every 3d 09:00', '每 3 天 09:00'],
])('a routine says how often it runs, and when next: %j', (spec, english, chinese) => {
  // The default next run is 09:00 on the 30th, a day after `now`, so each row ends the same way
  // whatever its spec says.
  expect(timingLine(task(spec), now, 'en')).toBe(`${english} · next tomorrow 09:00`)
  expect(timingLine(task(spec), now, 'zh')).toBe(`${chinese} · 下次 明天 09:00`)
})

test('a paused routine shows no next run, and a reminder only its time', () => {
  const daily: ScheduleSpec = { kind: 'daily', ...at9 }
  // `at` is 0 here, yet the line below expects "tomorrow 09:00", so the time has to come from
  // nextRunAt.
  const once: ScheduleSpec = { kind: 'once', at: 0 }
  expect(timingLine(task(daily, { enabled: false }), now, 'en')).toBe('daily 09:00 · paused')
  expect(timingLine(task(once), now, 'en')).toBe('tomorrow 09:00')
  expect(timingLine(task(once, { deferredFromAt: 1 }), now, 'en')).toBe('after this meeting')
})

test('reminders that have rung or were paused are not listed, but paused routines are', () => {
  const once: ScheduleSpec = { kind: 'once', at: 0 }
  const daily: ScheduleSpec = { kind: 'daily', ...at9 }
  // `rung` has the earliest time and would come first if it weren't left out. It is disabled, and
  // far too old to count as missed.
  const tasks = [
    task(once, { id: 'late', nextRunAt: 9 }),
    task(once, { id: 'rung', nextRunAt: 1, enabled: false }),
    task(once, { id: 'soon', nextRunAt: 2 }),
    task(daily, { id: 'running', nextRunAt: 8 }),
    task(daily, { id: 'paused', nextRunAt: 3, enabled: false }),
  ]
  expect(reminders(tasks, now).map(({ id }) => id)).toEqual(['soon', 'late'])
  expect(routines(tasks).map(({ id }) => id)).toEqual(['paused', 'running'])
})

test('a reminder that was missed because Ombrel was closed stays in the list for a week', () => {
  const due = (day: number, more: Partial<Schedule> = {}) =>
    task(
      { kind: 'once', at: 0 },
      { enabled: false, nextRunAt: new Date(2026, 8, day, 18, 0).getTime(), ...more },
    )
  const missed = due(28)
  // Only the 28th at 18:00 qualifies, 16 hours ago. The 21st is 7 days and 16 hours ago, the 30th
  // is still to come, and the last one has a lastRunAt.
  expect(reminders([missed, due(21), due(30), due(28, { lastRunAt: 1 })], now)).toEqual([missed])
  expect(timingLine(missed, now, 'en')).toBe('missed yesterday 18:00')
})
