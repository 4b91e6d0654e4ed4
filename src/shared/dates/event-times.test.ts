import { expect, test } from 'vitest'
import { eventLocalDate, isOnDay } from './event-times.ts'

test('an all-day event stays on its day west of Greenwich', () => {
  const zone = process.env.TZ
  process.env.TZ = 'America/Los_Angeles'
  try {
    const start = eventLocalDate(' 2026-10-09 ')!
    expect([start.getDate(), start.getHours()]).toEqual([9, 0])
    expect(eventLocalDate('2026-10-09T10:00:00Z')?.getHours()).toBe(3)
    expect(eventLocalDate('soon')).toBeNull()
  } finally {
    process.env.TZ = zone
  }
})

test.each([
  ['a whole day', '2026-10-08', '2026-10-09', '8'],
  ['a whole day without an end', '2026-10-08', undefined, '8'],
  ['a holiday over the change of the clocks', '2026-10-24', '2026-10-27', '24 25 26'],
  ['a holiday that ends before midnight', '2026-10-08T00:00:00', '2026-10-09T23:59:59', '8 9'],
  ['a conference', '2026-10-07T09:00:00', '2026-10-09T17:00:00', '7 8 9'],
  ['a party until two', '2026-10-08T22:00:00', '2026-10-09T02:00:00', '8'],
  ['no time', 'soon', '2026-10-09', ''],
])('%s is on the days that it takes', (_, startISO, endISO, days) => {
  const event = { startISO, endISO, allDay: !startISO.includes('T09') && !startISO.includes('T22') }
  const october = Array.from({ length: 31 }, (_, index) => index + 1)
  const taken = october.filter((day) => isOnDay(event, `2026-10-${String(day).padStart(2, '0')}`))
  expect(taken.join(' ')).toBe(days)
})
