import { expect, test } from 'vitest'
import { isAutoMeetingTitle } from './meeting-titles.ts'

test('only titles that nobody chose may be replaced', () => {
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
