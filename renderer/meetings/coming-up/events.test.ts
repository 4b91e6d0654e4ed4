import { expect, test } from 'vitest'
import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { collapse, groupByDay } from './day-groups.ts'
import { isAboutNow, isRecorded, meetingUrlLabel, timeRange } from './event-labels.ts'

// A Tuesday.
const now = new Date(2026, 8, 29, 10, 0)
const event = (startISO: string, title = 'Design sync'): CalendarEvent => ({
  title,
  startISO,
  allDay: !startISO.includes('T'),
})

test('events stand under their local days', () => {
  const events = ['2026-10-02T09:30', '2026-09-29', '2026-09-29T23:59', '2026-09-30T00:00', 'soon']
  expect(
    groupByDay(
      events.map((start) => event(start)),
      now,
    ).map((group) => [group.label, group.events.length]),
  ).toEqual([
    ['Today', 2],
    ['Tomorrow', 1],
    ['Friday · Oct 2', 1],
  ])
})

test.each([
  [
    'the day with the first meeting',
    ['2026-09-29', '2026-09-30T09:00', '2026-10-01T09:00', '2026-10-02T09:00'],
    2,
    '2 more meetings · Thursday, Friday',
  ],
  [
    'the first day when there are whole days only',
    ['2026-09-29', '2026-09-30'],
    1,
    '0 more meetings · Tomorrow',
  ],
  ['everything when nothing follows', ['2026-09-29T11:00'], 1, null],
])('closed, the card ends with %s', (_, starts, days, more) => {
  const collapsed = collapse(
    groupByDay(
      starts.map((start) => event(start)),
      now,
    ),
  )
  expect([collapsed.shown.length, collapsed.more]).toEqual([days, more])
})

test.each([
  ['2026-09-29T09:30', '2026-09-29T10:15', '9:30 – 10:15 AM'],
  ['2026-09-29T11:30', '2026-09-29T13:00', '11:30 AM – 1:00 PM'],
  ['2026-09-29T00:05', undefined, '12:05 AM'],
  ['2026-09-29T12:00', 'late', '12:00 PM'],
  ['', '2026-09-29T10:15', ''],
])('from %s to %s is written %s', (start, end, expected) => {
  expect(timeRange(start, end)).toBe(expected)
})

test('an event is due a quarter of an hour around its start', () => {
  const dueAt = (start: string) => isAboutNow(event(start), now)
  expect(['2026-09-29T09:45', '2026-09-29T10:15'].map(dueAt)).toEqual([true, true])
  expect(['2026-09-29T09:44', '2026-09-29T10:16', '2026-09-29'].map(dueAt)).toEqual([false, false, false])
})

test('the title tells which event is recorded', () => {
  expect(isRecorded(event('', 'Design Sync '), ' design sync')).toBe(true)
  expect(isRecorded(event('', ''), ' ')).toBe(false)
  expect(isRecorded(event('', 'Design sync'), undefined)).toBe(false)
})

test('a link names its service', () => {
  const links = ['https://us02web.ZOOM.us/j/1', 'https://teams.live.com/meet/1', 'https://example.com/call']
  expect(links.map(meetingUrlLabel)).toEqual(['Zoom', 'Teams', 'Join'])
})
