/*
 * Checks which recorded meeting a message is matched to, against four fixed meetings and a fixed
 * clock, so that words like "yesterday" give the same result on any day. The cases cover a single
 * match, several candidates and no match.
 */
import { expect, test } from 'vitest'
import { type Recorded, whichMeeting } from './which-meeting.ts'

const NOW = new Date(2026, 9, 4, 18, 0).getTime()
const HOUR = 60 * 60 * 1000

function meeting(title: string, hoursAgo: number, participants: string[] = [], preview = ''): Recorded {
  const startedAt = new Date(NOW - hoursAgo * HOUR).toISOString()
  return { id: title, title, startedAt, participants, preview }
}

/**
 * 26 and 30 hours before 18:00 both fall on October 3, so "yesterday" alone fits two meetings;
 * only the first meeting here lies within the last 24 hours.
 */
const MEETINGS = [
  meeting('Pricing sync', 3, ['Marcus Weber', 'Speaker 1']),
  meeting('Design review', 26, ['Lena Vogel']),
  meeting('产品周会', 30, ['王小明'], '讨论了 Q4 路线图'),
  meeting('Interview', 180, ['Will Chen']),
]

/**
 * A null result becomes undefined here, a single meeting its title, and several an array of titles
 * in the order offered.
 */
const asked = (message: string, meetings = MEETINGS) => {
  const meant = whichMeeting(message, meetings, NOW)
  return meant?.kind === 'several' ? meant.meetings.map(({ title }) => title) : meant?.meeting.title
}

test.each([
  ['what did marcus say in the call about the reminder?', 'Pricing sync'],
  ['刚才的会总结一下', 'Pricing sync'],
  ['昨天的会决定了什么', ['Design review', '产品周会']],
  ['昨天那个会 Q4 路线图说了啥', '产品周会'],
  ['上次的会 action items 有哪些', 'Pricing sync'],
  ['帮我总结一下上次的会', 'Pricing sync'],
  ['Give me the action items of the last meeting', 'Pricing sync'],
  ['what was said in the last design meeting?', 'Design review'],
  ["what are the next steps from today's meeting?", 'Pricing sync'],
  ['上次跟王小明的会聊了什么', '产品周会'],
  ['how did the interview go last week?', 'Interview'],
  ['what happened in the meeting?', 'Pricing sync'],
  ["did we postpone the launch in today's meeting?", 'Pricing sync'],
])('"%s" refers to %s', (message, meant) => {
  expect(asked(message)).toEqual(meant)
})

test.each([
  'do I have any notes about pricing?',
  '帮我设个提醒',
  '刚才说的那个再解释一下',
  '上次我们聊到哪了？',
  '今天会下雨吗',
  '今天股价会上涨吗',
  '昨天有哪些会',
  '那个会议室在几楼',
  'remind me before the call tomorrow',
  'remind me that I should call Ann',
  'Help me prepare for the meeting with Lena',
  'Start recording this meeting',
  '帮我准备一下这个会议',
  'I just had lunch',
  // No meeting was recorded on that day.
  'what did we decide in the meeting on September 1?',
])('"%s" refers to no recorded meeting', (message) => {
  expect(asked(message)).toBeUndefined()
})

test('a question about a person who was in no meeting does not simply get the latest one', () => {
  // Priya matches no title or participant, so "last" picks nothing; recency alone scores 1, below
  // the 3 needed, and the three newest meetings are offered.
  expect(asked('what did we agree in the last call with Priya?')).toBeInstanceOf(Array)
  expect(asked('the meeting', [])).toBeUndefined()
})
