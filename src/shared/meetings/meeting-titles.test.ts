import { expect, test } from 'vitest'
import { isAutoMeetingTitle } from './meeting-titles.ts'

test('only titles that nobody has chosen count as automatic', () => {
  const automatic = [
    '   ',
    'Meeting',
    'Zoom meeting',
    ' Google Meet meeting ',
    'Untitled meeting - started directly',
  ]
  expect(automatic.filter((title) => !isAutoMeetingTitle(title))).toEqual([])
  expect(['meeting', 'Zoom call', 'Zoom meeting with Kim'].filter(isAutoMeetingTitle)).toEqual([])
})
