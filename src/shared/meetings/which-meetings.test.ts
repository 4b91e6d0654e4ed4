/*
 * Checks which recorded meetings a message is taken to mean, in English and Chinese, with and
 * without a meeting being recorded. The fixtures are placed some hours before a fixed `NOW`, which
 * is passed in place of the clock, and `asked` reduces each result to titles that are easy to
 * compare.
 */
import { expect, test } from 'vitest'
import type { Recorded } from './meeting-fit.ts'
import { whichMeetings } from './which-meetings.ts'

/**
 * Months count from 0, so this is Sunday, 4 October 2026, 18:00 local time. The weekdays and dates
 * in the messages below depend on it.
 */
const NOW = new Date(2026, 9, 4, 18, 0).getTime()
const HOUR = 60 * 60 * 1000

function meeting(title: string, hoursAgo: number, participants: string[] = [], preview = ''): Recorded {
  const startedAt = new Date(NOW - hoursAgo * HOUR).toISOString()
  // The hours in the id keep meetings with the same title apart. That matters for the running
  // meeting, which is left out of the search by its id.
  return { id: `${title} ${hoursAgo}`, title, startedAt, participants, preview }
}

/**
 * Counted back from `NOW`, these are from today at 15:00, Saturday at 16:00 and 12:00, and Sunday
 * a week ago.
 */
const MEETINGS = [
  meeting('Pricing sync', 3, ['Marcus Weber', 'Speaker 1']),
  meeting('Design review', 26, ['Lena Vogel']),
  meeting('产品周会', 30, ['王小明'], '讨论了 Q4 路线图'),
  meeting('Interview', 180, ['Will Chen']),
]

/** Several titles are in an array, and begin with "?" if the user means only one of them. */
const asked = (message: string, meetings = MEETINGS, running?: Recorded) => {
  const meant = whichMeetings(message, meetings, running, NOW)
  // No reference at all gives undefined, while a day without recordings gives the explanation as a
  // string, so the tables can tell the two apart.
  if (!meant || meant.kind === 'none') return meant?.why
  const titles = meant.meetings.map(({ title }) => title)
  if (meant.kind === 'oneOf') return ['?', ...titles]
  return titles.length === 1 ? titles[0] : titles
}

// "Today's design meeting" shows how a wrong day is handled: the design review was on Saturday, so
// it is offered first, followed by today's pricing sync. For September 1, naming the design
// meeting gets an offer, whereas a plain "the meeting" gets the message that nothing was recorded.
test.each([
  ['what did marcus say in the call about the reminder?', 'Pricing sync'],
  ['刚才的会总结一下', 'Pricing sync'],
  ['昨天的会决定了什么', ['?', 'Design review', '产品周会']],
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
  // Not today's.
  ["What did we decide in Saturday's meeting?", ['?', 'Design review', '产品周会']],
  ["yesterday's design review", 'Design review'],
  ["What was said in today's design meeting?", ['?', 'Design review', 'Pricing sync']],
  ['What did we decide yesterday?', ['Design review', '产品周会']],
  ["Sum up yesterday's calls", ['Design review', '产品周会']],
  ['the last two meetings', ['Pricing sync', 'Design review']],
  ['前三次会说了什么', ['Pricing sync', 'Design review', '产品周会']],
  ['上次产品会定了什么', '产品周会'],
  ['会上说了什么', 'Pricing sync'],
  ['那场说了什么', 'Pricing sync'],
  ['产品周会上说了迟到怎么处理？', '产品周会'],
  ['周会上最后怎么定的？', '产品周会'],
  ['What have we agreed?', 'Pricing sync'],
  ['给 Tom 发邮件，说今天的设计评审我会晚到十分钟', undefined],
  ['今天的设计评审我赶不上了，帮我跟 Tom 说一声', undefined],
  ['刚才的会我迟到了，开头说了什么？', 'Pricing sync'],
  ['昨天的会上谁迟到了？', ['?', 'Design review', '产品周会']],
  [
    'what did we decide in the meeting on September 1?',
    'no meeting was recorded on the days asked about: September 1',
  ],
  ['what did we decide in the design meeting on September 1?', ['?', 'Design review']],
  ["What did Marcus Weber say in Thursday's call?", ['?', 'Pricing sync']],
])('"%s" refers to %s', (message, meant) => {
  expect(asked(message)).toEqual(meant)
})

test('a kind of meeting may be called by its name in another language', () => {
  const meetings = [meeting('Weekly product sync', 30), meeting('与工厂的周会', 100), meeting('Budget', 5)]
  // "周会" fits the English "Weekly" as well as the Chinese title, so both are offered.
  expect(asked('周会上电池的事怎么定的？', meetings)).toEqual(['?', 'Weekly product sync', '与工厂的周会'])
  const series = [200, 368, 536].map((hoursAgo) => meeting('Weekly product sync', hoursAgo))
  // With three more of the series, five titles fit. That is more than the three that can be
  // offered, so nothing is returned.
  expect(asked('周会上电池的事怎么定的？', [...meetings, ...series])).toBeUndefined()
})

test("last week's meetings are all of that week", () => {
  const titles = ['Budget', 'Launch', 'Hiring', 'Support']
  // These are 7 to 10 days old, from Sunday, September 27, back to Thursday, September 24, newest
  // first.
  const meetings = titles.map((title, at) => meeting(title, 24 * (7 + at)))
  expect(asked("What happened in last week's meetings?", [...MEETINGS.slice(0, 1), ...meetings])).toEqual(
    titles,
  )
  // The words for the days are taken out before the count is read, so "last week's" doesn't get in
  // the way of "last two".
  expect(asked("What happened in last week's last two meetings?", meetings)).toEqual(titles.slice(0, 2))
  // Only three could be offered, and the right one might not be among them.
  const one = 'What did we decide about the beta in the meeting last week?'
  // Without "Budget" three meetings are left, which can all be offered; with it there are four.
  expect(asked(one, meetings.slice(1))).toEqual(['?', ...titles.slice(1)])
  expect(asked(one, meetings)).toBeUndefined()
})

// Near misses: plans, reminders, "会" in the sense of "will" or as a part of "会议室" and "上涨", and
// times too vague to look up, such as "a few weeks ago".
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
  'When is the next interview?',
  'I just had lunch',
  "Prepare me for today's call with Acme",
  'did we decide on a price?',
  'Schedule the interview with Will for Friday',
  'What did we decide in the meeting last March?',
  'What was said in the call a few weeks ago?',
  'What did we agree in our first call with Lena?',
  '去年那个会说了什么',
])('"%s" refers to no recorded meeting', (message) => {
  expect(asked(message)).toBeUndefined()
})

const RUNNING = meeting('Weekly standup', 0, ['Lena Vogel'])
/**
 * The running standup has two predecessors in its series, one and two weeks old. The plain
 * "Standup" from Saturday is there to be confused with them.
 */
const EARLIER = [
  ...MEETINGS,
  meeting('Standup', 27),
  meeting('Weekly standup', 168),
  meeting('Weekly standup', 336),
  meeting('1:1 with Lena', 75, ['Lena Vogel']),
  meeting('2027 预算评审会', 400),
]

// Words that would fit the running meeting give undefined, unless they point to an earlier one by
// a day, "last time" or another title. "The last two meetings" then means those of the same
// series, not the newest two of all.
test.each([
  ['What is the price?', undefined],
  ['What did Lena say in this meeting?', undefined],
  ['Summarize the standup so far', undefined],
  ['Can we ship it on Friday?', undefined],
  ['What did we say last time?', 'Weekly standup'],
  ['上次说了什么', 'Weekly standup'],
  ["yesterday's standup", 'Standup'],
  ['What did Lena say yesterday?', 'Design review'],
  ['What has changed over the last few weeks?', ['Weekly standup', 'Weekly standup']],
  ['What changed over the last two meetings?', ['Weekly standup', 'Weekly standup']],
  ['What did we decide in the pricing sync?', 'Pricing sync'],
  ['上次预算会定了什么', '2027 预算评审会'],
  ['What did we decide on Monday?', 'no meeting was recorded on the days asked about: Monday, 2026-09-28'],
])('during a meeting, "%s" refers to %s', (message, meant) => {
  // The running meeting is in the list, too, as `whichMeetings` has to leave it out itself.
  expect(asked(message, [RUNNING, ...EARLIER], RUNNING)).toEqual(meant)
})

test('if a meeting was on another day than the user says, those around that day are offered', () => {
  // One review a week, on Fridays: October 2, September 25, 18, 11 and 4, August 28 and so on.
  // None is from September 3.
  const series = Array.from({ length: 20 }, (_, week) => meeting('Pricing review', 24 * (2 + 7 * week)))
  const meant = whichMeetings(
    'What did we decide in the pricing review on September 3?',
    series,
    undefined,
    NOW,
  )
  // Sorted by distance from the start of September 3: September 4 at 18:00 is 1.75 days away,
  // August 28 is 5.25 and September 11 is 8.75.
  expect(meant!.meetings.map(({ startedAt }) => startedAt.slice(5, 10))).toEqual(['09-04', '08-28', '09-11'])
})

test('"Sunday", said on a Sunday, may be today or a week ago', () => {
  // "Church" is from today and "Trip" from exactly a week before it; "Lunch" was on Saturday and
  // must not be offered.
  const meetings = [meeting('Church', 4), meeting('Trip', 7 * 24 + 4), meeting('Lunch', 30)]
  expect(asked("What did we decide in Sunday's meeting?", meetings)).toEqual(['?', 'Church', 'Trip'])
})

test('"the last call with Ann" is the latest one that she was in, whatever its title', () => {
  // "Launch" is the newest but without Ann, and "Budget" is newer than the 1:1. So the first
  // question has to go by participants, and the second by the kind of meeting as well.
  const meetings = [
    meeting('Budget', 50, ['Ann Lee', 'Li Bo']),
    meeting('1:1 with Ann', 90, ['Ann Lee']),
    meeting('Launch', 5, ['Tom Hill']),
  ]
  expect(asked('What did we say in the last call with Ann?', meetings)).toBe('Budget')
  expect(asked('What did we say in the last 1:1 with Ann?', meetings)).toBe('1:1 with Ann')
  expect(asked('What did we say in our call with Li?', meetings)).toBe('Budget')
})

test('a question about a person who was in no meeting does not simply get the latest one', () => {
  // The "?" shows that the user is asked to choose, and no meeting is taken for granted.
  expect(asked('what did we agree in the last call with Priya?')).toContain('?')
  expect(asked('the meeting', [])).toBeUndefined()
})
