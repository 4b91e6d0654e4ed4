import { expect, test } from 'vitest'
import { isAutoMeetingTitle } from './meeting-titles.ts'
import { shownTitle } from './shown-title.ts'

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

test('only titles that nobody has chosen are translated', () => {
  const titles = ['Untitled meeting', 'Google Meet meeting', 'Zoom meeting with Kim', '(No title)']
  expect(titles.map((title) => shownTitle(title, 'zh'))).toEqual([
    '未命名会议',
    'Google Meet 会议',
    'Zoom meeting with Kim',
    '（无标题）',
  ])
  expect(titles.map((title) => shownTitle(title, 'en'))).toEqual(titles)
})
