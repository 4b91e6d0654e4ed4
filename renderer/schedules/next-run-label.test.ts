/*
 * Pins the exact texts of nextRunLabel for one fixed moment. That moment is passed in as an
 * argument, so the clock need not be faked. Each row of the table holds a schedule, the fields of
 * the task that matter for it, and the label expected in English and in Chinese.
 */
import { expect, test } from 'vitest'
import type { Schedule, ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import { nextRunLabel } from './next-run-label.ts'

/** A Tuesday at ten in the morning. */
const now = new Date(2026, 8, 29, 10, 0)
/**
 * Months count from 1 here, unlike in the Date constructor, so at(9, 30, 8) is 30 September at
 * 08:05.
 */
const at = (month: number, day: number, hours: number) => new Date(2026, month - 1, day, hours, 5).getTime()
const clock = { hh: 8, mm: 5 }
/**
 * The label takes its time from nextRunAt and doesn't read this one, so zero will do.
 */
const once: ScheduleSpec = { kind: 'once', at: 0 }
const monthly: ScheduleSpec = { kind: 'monthly', ...clock, day: 22 }

test.each<[ScheduleSpec, Partial<Schedule>, en: string, zh: string]>([
  [{ kind: 'daily', ...clock }, { nextRunAt: at(9, 30, 8) }, 'Tomorrow 08:05 · daily', '明天 08:05 · 每天'],
  [
    { kind: 'daily', ...clock, days: [1, 2, 3, 4, 5] },
    { nextRunAt: at(9, 29, 18) },
    'Today 18:05 · weekdays',
    '今天 18:05 · 工作日',
  ],
  [
    { kind: 'daily', ...clock, days: [0, 3, 6] },
    { nextRunAt: at(10, 3, 8) },
    'Sat 08:05 · 3d/week',
    '周六 08:05 · 每周 3 天',
  ],
  [
    { kind: 'weekly', ...clock, dow: 2 },
    { nextRunAt: at(10, 6, 8) },
    'Oct 6 08:05 · weekly',
    '10月6日 08:05 · 每周',
  ],
  [monthly, { nextRunAt: at(10, 22, 8) }, 'Oct 22 08:05 · monthly', '10月22日 08:05 · 每月'],
  [
    { kind: 'every', ...clock, n: 3, anchor: 0 },
    { nextRunAt: at(10, 1, 8), deferredFromAt: 1 },
    'After this meeting · every 3 days',
    '这场会议结束后 · 每 3 天',
  ],
  [monthly, { enabled: false, lastRunAt: 1 }, 'Paused', '已暂停'],
  [once, { nextRunAt: at(9, 29, 18) }, 'Once — Today 18:05', '一次 — 今天 18:05'],
  [once, { nextRunAt: at(9, 30, 8) }, 'Once — Sep 30 08:05', '一次 — 9月30日 08:05'],
  [once, { nextRunAt: at(9, 30, 8), enabled: false }, 'Paused', '已暂停'],
  [once, { nextRunAt: at(9, 28, 8), enabled: false }, 'Missed — Sep 28 08:05', '已错过 — 9月28日 08:05'],
  [once, { nextRunAt: at(9, 28, 8), enabled: false, lastRunAt: 1 }, 'Done', '已完成'],
])('the label says when a task runs next, in both languages: %j %j', (spec, changes, en, zh) => {
  // A row states only what differs from a task that is switched on. The cast covers the fields
  // that the label doesn't need.
  const task = { spec, enabled: true, ...changes } as Schedule
  expect([nextRunLabel(task, now, 'en'), nextRunLabel(task, now, 'zh')]).toEqual([en, zh])
})
