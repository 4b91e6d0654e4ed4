import { expect, test } from 'vitest'
import { splitInvitees } from './who-gets-notes.ts'

test('each invitee with an address can get the notes once, and the others are listed with the reason', () => {
  const bo = { name: 'Bo', email: 'bo@a.example' }
  const cy = { name: 'Cy', email: 'cy@a.example', declined: true as const }
  const invitees = [
    bo,
    { name: 'Me', self: true as const },
    { name: '', email: 'ME@a.example' },
    { name: 'Lotus', email: 'lotus@a.example', resource: true as const },
    cy,
    { name: 'Robert', email: 'BO@a.example' },
    { name: 'Dan' },
    { name: '', email: 'eve@b.example' },
  ]
  expect(splitInvitees(invitees, 'me@A.example')).toEqual({
    eligible: [bo, { name: '', email: 'eve@b.example' }],
    skipped: ['you', 'Lotus (a room)', 'Cy (declined)', 'Dan (no email)'],
    declined: [cy],
  })
})
