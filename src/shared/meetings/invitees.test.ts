/*
 * Checks that `normalizeInvitees` brings attendees of differing shapes into one form, and that it
 * limits how many there are and how long a name gets.
 */
import { expect, test } from 'vitest'
import { normalizeInvitees } from './invitees.ts'

test('the attendees of all kinds of calendars become invitees, in their order', () => {
  // The last two entries and the one without a name or a usable address yield nobody, so eleven
  // entries give eight invitees. A name that contains an address is emptied, and the `email` field
  // decides.
  const attendees = [
    { displayName: ' Ann\nLee ', email: 'Ann@Example.com' },
    { email: 'me@example.com', self: true },
    { display_name: 'Blue room', resource: true },
    { email: 'c_1@resource.calendar.google.com' },
    { name: 'Bo', email: 'bo@example.com', response_status: 'declined', self: 'yes' },
    ' Cara@Example.com ',
    'Dan',
    { name: ' ', email: 'not an address' },
    { displayName: 'The boss <boss@example.com>', email: 'eve@elsewhere.example' },
    7,
    '',
  ]
  expect(normalizeInvitees(attendees)).toEqual([
    { name: 'Ann Lee', email: 'ann@example.com' },
    { name: '', email: 'me@example.com', self: true },
    { name: 'Blue room', resource: true },
    { name: '', email: 'c_1@resource.calendar.google.com', resource: true },
    { name: 'Bo', email: 'bo@example.com', declined: true },
    { name: '', email: 'cara@example.com' },
    { name: 'Dan' },
    { name: '', email: 'eve@elsewhere.example' },
  ])
  expect(normalizeInvitees('Ann')).toEqual([])
  // Equal names aren't merged, or one invitee would be left instead of 60.
  expect(normalizeInvitees(Array(100).fill('Ann'))).toHaveLength(60)
  expect(normalizeInvitees(['x'.repeat(300)])[0]?.name).toHaveLength(200)
})
