import { ordinal } from '../../../src/shared/dates/calendar-words.ts'
import { dueDate } from '../../../src/shared/dates/due-dates.ts'
import { call, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

const MONTHS = [...'正二三四五六七八九十冬腊']
const ONES = [...'一二三四五六七八九']
const daysWith = (tens: string) => ONES.map((one) => tens + one)
const DAYS = [...daysWith('初'), '初十', ...daysWith('十'), '二十', ...daysWith('廿'), '三十']

/** Answers questions about the Chinese calendar. The tool returns the name of the day in Chinese. */
export function lunarDate(talk: Talk): Move {
  const found = resultOf(talk, 'lunar_calendar')
  if (found === undefined) {
    return call('lunar_calendar', { action: 'convert', date: dueDate(talk.question)?.date })
  }
  const [, name, month = '', day = ''] = /年(闰?(.)月(..).*)$/.exec(found) ?? []
  if (talk.language === 'zh' || !name) return found.replace(/^\S+ = /, '')
  const [dayPlace, monthPlace] = [DAYS.indexOf(day) + 1, MONTHS.indexOf(month) + 1].map(ordinal)
  return `That is the ${dayPlace} day of the ${monthPlace} month in the Chinese calendar: ${name}`
}
