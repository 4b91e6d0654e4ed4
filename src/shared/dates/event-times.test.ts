import { expect, test } from 'vitest'
import { eventLocalDate } from './event-times.ts'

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
