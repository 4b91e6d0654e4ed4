/*
 * Turns questions about the Chinese calendar into calls of one tool and puts its answer into
 * words. A lunar day named in the question is looked up as a coming date; otherwise an ordinary
 * date is converted. The tables of names serve both ways, since a name's position plus one is its
 * number.
 */
import { ordinal } from '../../../src/shared/dates/calendar-words.ts'
import { chineseDate } from '../../../src/shared/dates/day-labels.ts'
import { dueDate } from '../../../src/shared/dates/due-dates.ts'
import { call, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

const MONTHS = [...'正二三四五六七八九十冬腊']
const ONES = [...'一二三四五六七八九']
const daysWith = (tens: string) => ONES.map((one) => tens + one)
const DAYS = [...daysWith('初'), '初十', ...daysWith('十'), '二十', ...daysWith('廿'), '三十']

/**
 * For 农历腊月初八 the positions are 11 and 7, which gives month 12 and day 8.
 */
const LUNAR_DAY = new RegExp(`农历([${MONTHS.join('')}])月(${DAYS.join('|')})`)

/** Answers questions about the Chinese calendar. The tool returns the name of the day in Chinese. */
export function lunarDate(talk: Talk): Move {
  const found = resultOf(talk, 'lunar_calendar')
  const asked = LUNAR_DAY.exec(talk.question)
  if (asked) {
    const [lunarMonth, lunarDay] = [MONTHS.indexOf(asked[1]!), DAYS.indexOf(asked[2]!)].map((at) => at + 1)
    if (found === undefined) return call('lunar_calendar', { action: 'next', lunarMonth, lunarDay })
    const [, date = '', name = ''] = /^(\S+) = 农历(.*)$/m.exec(found) ?? []
    return date ? `${chineseDate(new Date(`${date}T00:00`))}（${name}）` : found
  }
  if (found === undefined) {
    // Without a date in the question this is undefined, and JSON.stringify in converse leaves the
    // field out.
    return call('lunar_calendar', { action: 'convert', date: dueDate(talk.question)?.date })
  }
  // A leap month keeps its 闰 in name but not in month: 闰四月初三 gives month 4 and day 3.
  const [, name, month = '', day = ''] = /年(闰?(.)月(..).*)$/.exec(found) ?? []
  if (talk.language === 'zh' || !name) return found.replace(/^\S+ = /, '')
  const [dayPlace, monthPlace] = [DAYS.indexOf(day) + 1, MONTHS.indexOf(month) + 1].map(ordinal)
  return `That is the ${dayPlace} day of the ${monthPlace} month in the Chinese calendar: ${name}`
}
