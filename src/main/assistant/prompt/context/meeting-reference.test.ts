import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../../testing/fresh-home.ts'
import { storeMeeting } from '../../../../testing/stored-meeting.ts'
import { meetingReference } from './meeting-reference.ts'

useFreshHome()
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 9, 9, 9, 0), toFake: ['Date'] })
})
afterEach(() => vi.useRealTimers())

test('the user may mean any meeting, however many were recorded since', async () => {
  const OLD = 600
  for (let days = 1; days <= OLD; days++) {
    const started = new Date(2026, 9, 9 - days, 9).toISOString()
    const participants = [days === OLD ? 'Marta Okafor' : 'Marta Nowak']
    storeMeeting(`${started.slice(0, 10)}/09-00-00_a`, { title: 'Call', participants, started_at: started })
  }
  const referenceFor = (content: string) =>
    meetingReference([{ role: 'user', content, ts: Date.now() }], 'en')
  expect(await referenceFor('What came of my last meeting with Marta Okafor?')).toContain(
    'RESOLVED: the user means "Call" (Feb 16, 2025, 09:00, Marta Okafor;',
  )
  expect(await referenceFor('What did we decide in the call on March 12, 2025?')).toContain(
    'RESOLVED: the user means "Call" (Mar 12, 2025',
  )
  expect(await referenceFor('How long does an egg take?')).toBe('')
})
