/*
 * Checks how the evening review picks its day and the hours to read, how a long day is cut to
 * size, and how the result is worded the next morning. `dayToReview` and `spanToReview` read the
 * clock themselves, so their tests fix the time before the call. The later tests hand made-up
 * lines or a finished review to `dayText`, `morningMessage` and `closingLines` and compare what
 * comes back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { dayText } from './day-text.ts'
import { closingLines, morningMessage } from './morning-message.ts'
import { dayToReview, spanToReview } from './which-day.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

// The review time is 18:30 unless the third column sets another. Monday 09:00 comes before it, so
// the search goes back from Sunday over the free weekend to Friday the 27th. With 7:15, weekends
// count too: Monday 07:00 yields Sunday the 29th, and Saturday at exactly 07:15 already yields
// Saturday itself.
test.each([
  ['Friday evening', '2026-11-27T18:30', '', { day: '2026-11-27', isCatchUp: false }],
  ['Saturday morning', '2026-11-28T09:00', '', { day: '2026-11-27', isCatchUp: true }],
  ['Saturday evening', '2026-11-28T19:00', '', null],
  ['Monday morning', '2026-11-30T09:00', '', { day: '2026-11-27', isCatchUp: true }],
  [
    'Monday morning, with a time of its own',
    '2026-11-30T07:00',
    '7:15',
    { day: '2026-11-29', isCatchUp: true },
  ],
  ['Saturday, with a time of its own', '2026-11-28T07:15', '7:15', { day: '2026-11-28', isCatchUp: false }],
])('which day is reviewed on %s', (_name, now, time, day) => {
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] })
  vi.stubEnv('OMBREL_REVIEW_AT', time)
  expect(dayToReview()).toEqual(day)
})

test('no hour is read twice, and the late evening and the weekend belong to the next day', () => {
  vi.useFakeTimers({ now: new Date('2026-11-27T19:00'), toFake: ['Date'] })
  const at = (local: string) => new Date(local).getTime()
  const today = { day: '2026-11-27', isCatchUp: false }
  const from = (coveredUntil: number) => spanToReview(today, coveredUntil).from
  expect(from(at('2026-11-26T20:00'))).toBe(at('2026-11-26T20:00'))
  // A last review a week ago doesn't bring back the whole week: the span reaches at most to noon
  // of the previous reviewed day.
  expect(from(at('2026-11-20T20:00'))).toBe(at('2026-11-26T12:00'))
  // Zero and a time in the future both count as no known review, so reading starts at midnight.
  expect([from(0), from(at('2027-11-26T20:00'))]).toEqual(Array(2).fill(at('2026-11-27T00:00')))
  vi.setSystemTime(new Date('2026-11-30T19:00'))
  expect(spanToReview({ day: '2026-11-30', isCatchUp: false }, at('2026-11-27T19:00')).from).toBe(
    at('2026-11-27T19:00'),
  )
})

test('of a long day, what matters least is left out first', () => {
  // The 160 lines make more than 24,000 characters, so over half of them must go to fit into
  // 12,000.
  const lines = (name: string, count: number) =>
    Array.from({ length: count }, (_, at) => `${name} ${at} ${'x'.repeat(150)}`)
  const text = dayText({
    MEETINGS: lines('meeting', 5),
    'OPEN ACTIONS (all recent meetings)': lines('action', 10),
    'JOURNAL (day page timeline)': lines('journal', 40),
    CHAT: lines('chat', 30),
    DICTATIONS: lines('dictation', 25),
    'OPEN TO-DOS': lines('todo', 15),
    'ALREADY SCHEDULED FOR THE NEXT DAY': [],
    'ALREADY IN KNOWLEDGE': [],
    'NEXT-DAY CALENDAR': lines('event', 5),
    'MEMORY INDEX': lines('memory', 30),
  })
  expect(text.length).toBeLessThanOrEqual(12_000)
  const kept = [
    'meeting 0',
    'journal 39',
    'chat 29',
    'dictation 0',
    'todo 14',
    'event 4',
    'memory',
    'action',
    'journal 0',
  ]
  // The added space makes a number match whole, while `memory` and `action` match any line of
  // their section. The journal loses its first lines before its last.
  expect(kept.filter((one) => text.includes(`${one} `))).toEqual(kept.slice(0, 6))
})

test.each([
  ['Write to Lena about the signed offer', 'Write to Lena about the signed offer today', false],
  [
    'Send Ann the signed contract for the harbour pilot',
    'Send Ben the signed contract for the harbour pilot',
    true,
  ],
  ['给王芳发一封邮件确认新的报价和交付时间', '给李明发一封邮件确认新的报价和交付时间', true],
  ['Do it', 'Do it', false],
])('below the answer that offers "%s", "%s" is another step: %s', (offered, refresh, isAnother) => {
  const message = `**1. Offer**\nNot yet.\n>>> ${offered}`
  const questions = [{ kind: 'follow-up', q: '', why: '', plan: '', refresh } as const]
  const told = { day: '2026-11-30', message, quotesMail: false, imported: [] }
  const review = { ...told, zh: false, questions, reviewedAt: 0 }
  // An added "today" leaves it the same step, while Ben instead of Ann makes it a second chip.
  expect(morningMessage(review).chips).toEqual(
    [offered, ...(isAnother ? [refresh] : [])].map((one) => `>>> ${one}`),
  )
})

test('a review in Chinese, and in a few lines below another message', () => {
  vi.useFakeTimers({ now: new Date('2026-12-01T14:00'), toFake: ['Date'] })
  const imported = [{ title: '蓝色标志', relPath: '' }]
  const message = '**1. 航班**\n两小时。\n\n**2. 酒店**\n已订。\n>>> 看看天气'
  const review = {
    day: '2026-11-30',
    message,
    quotesMail: false,
    imported,
    zh: true,
    questions: [],
    reviewedAt: 0,
    catchUp: true,
  }
  expect(morningMessage(review)).toEqual({
    marker: '🌙 11月30日的整理',
    text: '下午好。我回头把11月30日的东西理了一遍，存了 1 条进知识库：「蓝色标志」，回头搜就有。\n\n留了两件事给你：\n\n**1. 航班**\n两小时。\n\n**2. 酒店**\n已订。',
    chips: ['>>> 看看天气'],
  })
  vi.setSystemTime(new Date('2026-12-01T00:30'))
  expect(morningMessage(review).text).toMatch(/^晚上好。/)
  expect(closingLines({ ...review, message: '' })).toEqual([
    '另外，11月30日的东西我理过了，存了 1 条进知识库：「蓝色标志」。',
  ])
  expect(closingLines({ ...review, carried: [{ ...review, day: '2026-11-29' }] })).toBeNull()
})
