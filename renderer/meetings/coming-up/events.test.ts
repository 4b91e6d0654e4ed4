/*
 * Checks how events are grouped by day, how the collapsed list is cut, and how single events are
 * labelled and matched with a recording. Everything is measured from one fixed `now`, a Tuesday at
 * 10:00 local time. Start times have no offset, so they are local too and the results don't depend
 * on the time zone of the machine.
 */
import { expect, test } from 'vitest'
import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { collapse, groupByDay } from './day-groups.ts'
import { isAboutNow, meetingUrlLabel, recordedEvent } from './event-labels.ts'

// A Tuesday.
const now = new Date(2026, 8, 29, 10, 0)
/**
 * A start without a "T" is a bare date and makes an all-day event. "soon" has none either, but is
 * no date.
 */
const event = (startISO: string, title = 'Design sync'): CalendarEvent => ({
  title,
  startISO,
  allDay: !startISO.includes('T'),
})

test('groups events by their days in local time', () => {
  // The two starts a minute apart around midnight fall on different days, and "soon" lands in no
  // group, so four of the five events are counted.
  const events = ['2026-10-02T09:30', '2026-09-29', '2026-09-29T23:59', '2026-09-30T00:00', 'soon']
  expect(
    groupByDay(
      events.map((start) => event(start)),
      now,
      'en',
    ).map((group) => [group.label, group.events.length]),
  ).toEqual([
    ['Today', 2],
    ['Tomorrow', 1],
    ['Friday · Oct 2', 1],
  ])
})

test('lists events of several days under each of them from today on, and leaves out events that are over', () => {
  const conference = { ...event('2026-09-27T09:00', 'Conference'), endISO: '2026-10-01T17:00' }
  // The end of an all-day event is exclusive: with an end on October 3, Friday the 2nd is its last
  // day.
  const holidays = { ...event('2026-09-28', 'Holidays'), endISO: '2026-10-03' }
  const over = { ...event('2026-09-28T10:00', 'Yesterday'), endISO: '2026-09-28T11:00' }
  const collapsed = collapse(
    groupByDay([conference, over, holidays, event('2026-09-30T09:00'), event('2026-10-01T09:00')], now, 'en'),
    'en',
  )
  expect(collapsed.shown.map(({ label, events }) => [label, events.map(({ title }) => title)])).toEqual([
    ['Today', ['Conference', 'Holidays']],
    ['Tomorrow', ['Conference', 'Holidays', 'Design sync']],
  ])
  // Conference and Holidays go on after Wednesday but were listed already, so only the Design sync
  // of Thursday counts as one more. Friday is still named because Holidays reaches it.
  expect(collapsed.more).toBe('1 more meeting · Thursday, Friday')

  const inChinese = groupByDay([event('2026-09-30T09:00'), event('2026-10-01T09:00')], now, 'zh')
  expect(inChinese.map(({ label }) => label)).toEqual(['明天', '星期四 · 10月1日'])
  expect(collapse(inChinese, 'zh').more).toBe('还有 1 场会议 · 星期四')
})

test.each([
  [
    'the day with the first meeting',
    ['2026-09-29', '2026-09-30T09:00', '2026-10-01T09:00', '2026-10-02T09:00'],
    2,
    '2 more meetings · Thursday, Friday',
  ],
  ['the first day when there are whole days only', ['2026-09-29', '2026-09-30'], 1, 'All day · Tomorrow'],
  ['everything when nothing follows', ['2026-09-29T11:00'], 1, null],
])('the collapsed list ends with %s', (_, starts, days, more) => {
  const collapsed = collapse(
    groupByDay(
      starts.map((start) => event(start)),
      now,
      'en',
    ),
    'en',
  )
  expect([collapsed.shown.length, collapsed.more]).toEqual([days, more])
})

test('counts an event as about to begin from a quarter of an hour before its start until as long after', () => {
  const dueAt = (start: string) => isAboutNow(event(start), now)
  // Both edges belong to the span: 15 minutes are exactly the 900,000 ms allowed, while 16 minutes
  // are 960,000. The event without a time is refused for being all-day.
  expect(['2026-09-29T09:45', '2026-09-29T10:15'].map(dueAt)).toEqual([true, true])
  expect(['2026-09-29T09:44', '2026-09-29T10:16', '2026-09-29'].map(dueAt)).toEqual([false, false, false])
})

test('finds the event of a series that is being recorded by its time', () => {
  const series = ['2026-09-28T10:00', '2026-09-29T10:00', '2026-09-30T10:00'].map((start) => event(start))
  const recorded = (title: string, startedAt?: string) =>
    recordedEvent([...series, event('2026-09-29T10:00', '(No title)')], { title, startedAt })
  // The start is 4 minutes from the second event and about a day from the others. `toBe` demands
  // the very same object, which the list relies on to mark its row.
  expect(recorded(' design sync', '2026-09-29T10:04:00')).toBe(series[1])
  // An event called "(No title)" is recorded as "Meeting", so the titles match only after
  // `recordingTitle` was applied to the event.
  expect(recorded('Meeting', '2026-09-29T10:04:00')?.title).toBe('(No title)')
  expect(recorded('Budget')).toBeUndefined()
})

test('names the service that a link belongs to', () => {
  const links = ['https://us02web.ZOOM.us/j/1', 'https://teams.live.com/meet/1', 'https://example.com/call']
  expect(links.map(meetingUrlLabel)).toEqual(['Zoom', 'Teams', 'Join'])
})
