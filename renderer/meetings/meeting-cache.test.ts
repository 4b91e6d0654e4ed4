/*
 * Checks the order in which the cache keeps and drops meetings.
 */
import { expect, test } from 'vitest'
import { meetingRecord } from '../testing/meeting-record.ts'
import { forgetMeeting, meetingCache, rememberMeeting } from './meeting-cache.ts'

test('keeps the six meetings that were shown last', () => {
  // The second 'a' moves it behind 'f', so 'g' pushes out 'b' rather than 'a'.
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f', 'a', 'g']) rememberMeeting(meetingRecord({ id }))
  expect([...meetingCache.keys()]).toEqual(['c', 'd', 'e', 'f', 'a', 'g'])
  forgetMeeting('c')
  expect(meetingCache.has('c')).toBe(false)
})
