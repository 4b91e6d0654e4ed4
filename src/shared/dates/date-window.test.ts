import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localDateStamp } from '../text.ts'
import { dateWindow } from './date-window.ts'

beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => void vi.unstubAllEnvs())

// A Thursday. The clocks changed on Sunday, October 25.
const NOW = () => new Date(2026, 9, 29, 15).getTime()

test.each([
  ['What did I do TODAY?', '2026-10-29', '2026-10-29', 'today'],
  ['大前天的会', '2026-10-26', '2026-10-26', '3 days ago'],
  ['the day before yesterday', '2026-10-27', '2026-10-27', 'day before yesterday'],
  ['昨晚和客户聊了什么', '2026-10-28', '2026-10-28', 'yesterday'],
  ['上个星期天', '2026-10-25', '2026-10-25', 'last week, day 7'],
  ['last Monday we met', '2026-10-19', '2026-10-19', 'last week, day 1'],
  ['本周日', '2026-11-01', '2026-11-01', 'this week, day 7'],
  ['上周', '2026-10-19', '2026-10-25', 'last week'],
  ['上上周的预算', '2026-10-12', '2026-10-18', 'the week before last'],
  ['上周日程满吗', '2026-10-19', '2026-10-25', 'last week'],
  ['上周三个会说了什么', '2026-10-19', '2026-10-25', 'last week'],
  ['上周一起讨论的方案', '2026-10-19', '2026-10-25', 'last week'],
  ['上周一直接定的价格', '2026-10-19', '2026-10-19', 'last week, day 1'],
  ['这周天气怎么样', '2026-10-26', '2026-10-29', 'this week'],
  ['这个星期开了哪些会', '2026-10-26', '2026-10-29', 'this week'],
  ['this week', '2026-10-26', '2026-10-29', 'this week'],
  ['last month', '2026-09-01', '2026-09-30', 'last month'],
  ['上上个月', '2026-08-01', '2026-08-31', 'the month before last'],
  ['本月', '2026-10-01', '2026-10-29', 'this month'],
  ['What did we say on Friday?', '2026-10-23', '2026-10-23', 'Friday, 2026-10-23'],
  ['周末聊了什么', '2026-10-24', '2026-10-25', '周末, 2026-10-24'],
  ['over the last few weeks', '2026-10-08', '2026-10-29', 'last 21 days'],
  ['最近两个星期', '2026-10-15', '2026-10-29', 'last 14 days'],
  ['5 天前', '2026-10-24', '2026-10-24', '5 days ago'],
  ['two weeks ago', '2026-10-10', '2026-10-20', 'two weeks ago'],
  ['三个月前的会', '2026-06-29', '2026-08-28', '三个月前'],
  ['a year ago', '2025-07-01', '2026-02-26', 'a year ago'],
  ['两年前签的合同', '2024-03-03', '2025-06-26', '两年前'],
  ['the past 7 days', '2026-10-22', '2026-10-29', 'last 7 days'],
  ['10月30号', '2026-10-30', '2026-10-30', '10月30号'],
  ['10月31日', '2025-10-31', '2025-10-31', '10月31日'],
  ['the call of Sept. 12th', '2026-09-12', '2026-09-12', 'Sept. 12th'],
  ['March 3, 2025', '2025-03-03', '2025-03-03', 'March 3, 2025'],
  ['the call on 3/6/2025', '2025-03-06', '2025-03-06', '3/6/2025, 2025-03-06'],
  ['2024年3月5日签的合同', '2024-03-05', '2024-03-05', '2024年3月5日'],
  ['9月初', '2026-09-01', '2026-09-10', '9月初'],
  ['10月中旬', '2026-10-11', '2026-10-20', '10月中旬'],
  ['11月底', '2025-11-21', '2025-11-30', '11月底'],
])('"%s" names the days from %s to %s', (text, first, last, hint) => {
  const window = dateWindow(text, NOW())!
  expect([localDateStamp(new Date(window.from)), localDateStamp(new Date(window.to)), window.hint]).toEqual([
    first,
    last,
    hint,
  ])
  // Whole days by the clock, however many hours they have.
  expect([new Date(window.from).getHours(), new Date(window.to + 1).getHours()]).toEqual([0, 0])
})

test.each([
  'my notes about pricing',
  '线上周会的纪要',
  'we decided 3 things in the market 12 weeks on',
  '100 days ago',
  '13月5日',
  '2025年前',
  'half a year ago',
  '9月40日',
  'May 2027',
])('%s names no days', (text) => {
  expect(dateWindow(text, NOW())).toBeNull()
})
