import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { conversation } from './conversation.ts'
import { saveWeeklyRecap, weeklyRecapsIn } from './weekly-recaps.ts'

useFreshHome()

const at = (time: string) => new Date(time).getTime()
const between = (from: string, to: string) => weeklyRecapsIn({ from: at(from), to: at(to) }).text
const save = (text: string, time: number) =>
  saveWeeklyRecap({ text, quotesOthers: true, quotesMail: true }, time)

test('a period has the recaps of its latest two weeks', () => {
  save('first', at('2026-09-13T23:00'))
  save('replaced', at('2026-09-14T00:30'))
  save(' second\n', at('2026-09-20T23:00'))
  save('x'.repeat(1300), at('2026-09-22T09:00'))
  save(' ', at('2026-09-29T09:00'))
  writeData('bot/weekly/notes.md', 'not ours')

  expect(readData('bot/weekly/2026-09-14.md')).toBe('# Week of 2026-09-14\n\nsecond\n')
  const third = `Weekly recap, week of 2026-09-21:\n${'x'.repeat(1199)}…`
  expect(between('2026-09-01', '2026-09-30')).toBe(`${third}\n\nWeekly recap, week of 2026-09-14:\nsecond`)
  expect(between('2026-09-13T23:59', '2026-09-13T23:59')).toBe('Weekly recap, week of 2026-09-07:\nfirst')
  expect(between('2026-10-01', '2026-10-02')).toBe('')
})

test('recaps that are only in the chat are saved when it is opened', async () => {
  save('kept', at('2026-09-20T18:00'))
  const routine = (title: string, content: string, time: string) => [
    { role: 'system', content: `⏰ ${title}`, ts: at(time) },
    { role: 'assistant', content, ts: at(time) + 1 },
  ]
  const messages = [
    ...routine('Weekly recap', 'older', '2026-09-13T18:00'),
    ...routine('Weekly recap', 'other', '2026-09-20T18:00'),
    ...routine('Morning brief', 'brief', '2026-09-27T18:00'),
    ...routine('每周回顾', '这周', '2026-10-04T18:00'),
  ]
  writeData('bot/conversation.json', { messages })
  await conversation()
  const all = between('2026-09-01', '2026-10-30')
  expect(all).toContain('week of 2026-09-28:\n这周\n\nWeekly recap, week of 2026-09-14:\nkept')
  expect(between('2026-09-08', '2026-09-13')).toContain('older')
})

test('a recap keeps its marks, and one of an earlier version may repeat anything that it doesn’t exclude', () => {
  const week = { from: at('2026-09-07'), to: at('2026-09-10') }
  const marksWith = (comment: string) => {
    writeData('bot/weekly/2026-09-07.md', `# Week of 2026-09-07${comment}\n\nearlier\n`)
    const { quotesOthers, quotesMail } = weeklyRecapsIn(week)
    return [quotesOthers, quotesMail]
  }
  expect(marksWith('')).toEqual([true, true])
  expect(marksWith(' <!-- quotesMail: false -->')).toEqual([true, false])
  for (const quotesOthers of [false, true])
    for (const quotesMail of [false, true]) {
      saveWeeklyRecap({ text: 'new', quotesOthers, quotesMail }, week.from)
      const text = 'Weekly recap, week of 2026-09-07:\nnew'
      expect(weeklyRecapsIn(week)).toEqual({ text, quotesOthers, quotesMail })
    }
})
