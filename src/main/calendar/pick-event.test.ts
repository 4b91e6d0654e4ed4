/*
 * Checks how `pickEvent` chooses: events that are not on, or that the user has with nobody else,
 * drop out, then rank and distance from the start decide. The helpers build events of one fixed
 * day in UTC, and the time of the recording is passed in, so no clock is faked. Comparing
 * `invitees` with `toBe` works because the event object itself is returned.
 */
import { expect, test } from 'vitest'
import type { CalendarEvent } from '../../shared/contract/calendar.ts'
import { pickEvent } from './pick-event.ts'

const at = (time: string) => `2026-10-08T${time}:00.000Z`
const me = { name: '', self: true as const }
const withBo = [me, { name: 'Bo', email: 'bo@a.example' }]

function event(title: string, start: string, end?: string, more: Partial<CalendarEvent> = {}): CalendarEvent {
  return { title, startISO: at(start), endISO: end && at(end), allDay: false, invitees: withBo, ...more }
}

/**
 * The table below asks at 10:05. "Declined", "Not mine" and "With a room" begin at that very time,
 * so they would be nearer than the meetings from 10:00 if the filter let them through. A title
 * that names nothing leaves Stand-up, Budget and Review equal, and the stable sort then keeps this
 * order.
 */
const overlapping = [
  event('Later', '12:00', '13:00'),
  event('Stand-up', '10:00', '10:30', { meetingUrl: 'https://meet.google.com/abc' }),
  event('Budget', '10:00', '11:00', { meetingUrl: 'https://us02web.zoom.us/j/1' }),
  event('Review', '10:00', '11:00', { meetingUrl: 'https://teams.microsoft.com/l/x' }),
  event('Focus', '09:00', '11:00', { invitees: [me] }),
  event('Declined', '10:05', '11:00', { invitees: [{ ...me, declined: true }, ...withBo.slice(1)] }),
  event('Not mine', '10:05', '11:00', { invitees: withBo.slice(1) }),
  event('With a room', '10:05', '11:00', {
    invitees: [me, { name: 'Lotus', email: 'l@a.example', resource: true }],
  }),
  { ...event('Fair', '00:00'), startISO: '2026-10-08', allDay: true },
]

test.each([
  ['Zoom meeting', 'Budget'],
  ['Microsoft Teams meeting', 'Review'],
  ['Google Meet meeting', 'Stand-up'],
  [' BUDGET ', 'Budget'],
  ['Untitled meeting', 'Stand-up'],
])('a recording called "%s" belongs to the event "%s"', (title, expected) => {
  expect(pickEvent(overlapping, Date.parse(at('10:05')), title)?.title).toBe(expected)
})

test('of two events at one time, a recording belongs to the one that the user has answered', () => {
  const fromEve = [
    { ...me, unanswered: true as const },
    { name: 'Eve', email: 'eve@x.example' },
  ]
  const more = { invitees: fromEve, meetingUrl: 'https://us02web.zoom.us/j/1' }
  const pick = (invited: string, title: string) =>
    pickEvent(
      [event(invited, '10:00', '11:00', more), event('Budget', '10:00', '11:00')],
      Date.parse(at('10:00')),
      title,
    )
  // For "Zoom meeting", Eve's event gets 1 for its link and the user's own 2 for being answered;
  // for "Budget", it is 4 against 6. An unanswered invitation still wins when it alone has the
  // title: 4 against 2 for "Offer".
  for (const title of ['Zoom meeting', 'Budget']) expect(pick('Budget', title)?.invitees).toBe(withBo)
  expect(pick('Offer', 'Offer')?.invitees).toBe(fromEve)
})

// The 15 minutes before a start include their first moment: at 10:00, an event at 10:15 fits and
// one at 10:16 does not.
test.each<[string, string, CalendarEvent[], string | undefined]>([
  ['begins soon', '10:00', [event('Sync', '10:15', '10:30')], 'Sync'],
  ['begins later', '10:00', [event('Sync', '10:16', '10:30')], undefined],
  ['is over', '10:05', [event('Sync', '08:00', '09:00')], undefined],
  ['has no end and began within the hour', '10:05', [event('Sync', '09:10')], 'Sync'],
  [
    'goes on for days',
    '10:05',
    [event('Fair', '09:00', '09:00', { endISO: '2026-10-10T09:00Z' })],
    undefined,
  ],
  ['has no start', '10:05', [event('Sync', 'soon')], undefined],
  [
    'follows one that is about to end',
    '10:58',
    [event('Sync', '10:00', '11:00'), event('Next', '11:00', '12:00')],
    'Next',
  ],
])('whether a recording belongs to an event that %s', (_, time, events, expected) => {
  expect(pickEvent(events, Date.parse(at(time)), 'Meeting')?.title).toBe(expected)
})
