import { describe, expect, test } from 'vitest'
import { retold } from './retold.ts'

/** October 1 is a Thursday. */
const at = (day: number) => new Date(2026, 9, day, 9)

describe.each([
  [
    'on the day itself',
    2,
    {
      'Your flight leaves tomorrow': 'Your flight leaves today',
      'Tomorrow at 3pm: call Lena': 'Today at 3pm: call Lena',
      'Ask 王芳 tomorrow morning': 'Ask 王芳 this morning',
      'See Ann tomorrow night': 'See Ann tonight',
      "Prepare tomorrow's meeting": "Prepare today's meeting",
      'Call Ann on Friday, then write to Ben': 'Call Ann today, then write to Ben',
      'Pay by Friday': 'Pay by Friday',
      'Pay by today': 'Pay by Oct 1',
      'Write down what Ann said today': 'Write down what Ann said yesterday',
      今天之前交报告: '10月1日之前交报告',
      今天把报价发给王芳: '10月1日把报价发给王芳',
      '明早给 Lena 打电话': '今早给 Lena 打电话',
      明天下午3点开会: '今天下午3点开会',
      周五交报告: '周五交报告',
    },
  ],
  [
    'in the next week',
    5,
    {
      'Call Ann next Monday at 3pm': 'Call Ann today at 3pm',
      'Plan next week': 'Plan this week',
      'See the dentist in 5 days': 'See the dentist tomorrow',
      'Call Ann on Oct 5': 'Call Ann on Oct 5',
      'Meet Jo a week from tomorrow': 'Meet Jo on Oct 9',
      下周一交报告: '今天交报告',
      下周一之前交报告: '10月5日之前交报告',
      下周写计划: '这周写计划',
      上线三天后讨论: '上线三天后讨论',
      我们三天后讨论: '我们10月4日讨论',
      下下周写计划: '下周写计划',
      下週寫計劃: '這週寫計劃',
      這週寫計劃: '9月28日那週寫計劃',
      'Ask Jonas this week': 'Ask Jonas the week of Sep 28',
      "Send this week's report": "Send last week's report",
      每周一开会: '每周一开会',
    },
  ],
  [
    'days too late',
    4,
    {
      'Call Lena today at 11:00': 'Call Lena on Oct 1 at 11:00',
      'Pay by tomorrow': 'Pay by Oct 2',
      'Take the pills this morning': 'Take the pills on Oct 1 in the morning',
      'On Friday call Ann': 'On Oct 2 call Ann',
      今晚吃药: '10月1日晚吃药',
      周五交报告: '10月2日交报告',
    },
  ],
  [
    'weeks later',
    33,
    {
      'Ask Jonas this week': 'Ask Jonas the week of Sep 28',
      'Next week: write the plan': 'The week of Oct 5: write the plan',
      'Call Ann over the weekend': 'Call Ann over the weekend of Oct 3',
      'Pay by the end of the month': 'Pay by the end of October',
      'Send it by the end of today': 'Send it by the end of Oct 1',
      'Pay by end of day': 'Pay by Oct 1',
      这周写计划: '9月28日那周写计划',
      周末去看爸妈: '10月3日那个周末去看爸妈',
      月底前交报告: '10月底前交报告',
      年底前交报告: '年底前交报告',
    },
  ],
  [
    'in another year',
    100,
    { 'Pay by the end of next month': 'Pay by the end of November 2026', 年底前交报告: '2026年底前交报告' },
  ],
  [
    'earlier',
    0,
    {
      'Call Lena today': 'Call Lena tomorrow',
      'Call Lena tonight': 'Call Lena tomorrow night',
      今天交报告: '明天交报告',
    },
  ],
])('what was worded for a Thursday, read %s', (_, day, cases) => {
  test.each(Object.entries(cases))('"%s" becomes "%s"', (text, expected) => {
    expect(retold(text, at(1), at(day))).toBe(expected)
  })
})

test.each([
  'Finish the Friday report',
  'Work on Friday reports',
  'Order for Black Friday',
  'Send the invoice to Tomorrow Ltd',
  'Tomorrow Ltd wants an answer',
  'Watch the Today show',
  'Write "See you tomorrow" on the card',
  '练习《明天会更好》',
  '唱明天会更好',
  '周五的报告',
  'Mañana llama a Ana',
  '明日15時に歯医者',
  'Sum up the calls of the last week',
])('"%s" stays whole', (text) => {
  expect(retold(text, at(1), at(4))).toBe(text)
})

test.each([
  [3, 'Comment on the slides by Thursday'],
  [8, 'Comment on the slides by Thursday'],
  [12, 'Comment on the slides by Oct 8'],
])('a promise "by Thursday", made on Thursday the 1st, is read on the %ith as "%s"', (day, expected) => {
  const text = 'Comment on the slides by Thursday'
  expect(retold(text, at(1), at(day), 'nextWeek')).toBe(expected)
  expect(retold(text, at(1), at(day), 'unclear')).toBe(text)
})
