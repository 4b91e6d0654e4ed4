/*
 * Checks which meetings the cache drops: the second 'a' moves it behind 'f', so 'g' pushes out
 * 'b'.
 */
import { expect, test } from 'vitest'
import { meetingRecord } from '../../testing/meeting-record.ts'
import { detailCache, forgetMeeting, rememberMeeting } from './meeting-cache.ts'

test('the six meetings that were shown last are kept', () => {
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f', 'a', 'g']) rememberMeeting(meetingRecord({ id }))
  expect([...detailCache.keys()]).toEqual(['c', 'd', 'e', 'f', 'a', 'g'])
  forgetMeeting('c')
  expect(detailCache.has('c')).toBe(false)
})
