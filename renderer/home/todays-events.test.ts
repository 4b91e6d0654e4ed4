/*
 * Checks with a fixed clock at 10:00 which events of a mixed list are offered.
 */
import { expect, test } from 'vitest'
import { todaysEvents } from './todays-events.ts'

const now = new Date(2026, 8, 29, 10, 0)
const at = (title: string, startISO: string, allDay = false) => ({ title, startISO, allDay })

test('returns the next two events of today, and one that has just begun', () => {
  const events = [
    at('holiday', '2026-09-29', true),
    at('long since begun', '2026-09-29T09:49:00'),
    at('just begun', '2026-09-29T09:51:00'),
    at('unreadable', 'soon'),
    at('tomorrow', '2026-09-30T00:00:00'),
    at('late', '2026-09-29T23:59:59'),
    at('third', '2026-09-29T15:00:00'),
  ]
  // Three events pass the filter; 15:00 is cut because the list's own order counts, not the time.
  expect(todaysEvents(events, now).map((event) => event.title)).toEqual(['just begun', 'late'])
})
