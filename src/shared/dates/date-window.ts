// Finds out which days a message names, as in "yesterday", "上周三" or "Sept 12". The assistant then searches only these days in
// memories, meetings and the earlier chat.

import { CHINESE_WEEKDAY, MONTH_NAME, monthNumber } from './calendar-words.ts'
import { startOf } from './days.ts'

export interface DateWindow {
  /** The first and the last millisecond of the days. */
  from: number
  to: number
  /** Which days these are, in words for the assistant. */
  hint: string
}

const WEEKDAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']
const CHINESE_WEEKDAYS = '一二三四五六日'

/**
 * Finds 上 and 上上, "last", but not where another word ends with 上: 早上周会 is this morning's meeting, 线上周会 one online.
 */
const CHINESE_LAST = '(?<![早晚线])上{1,2}'

type Rule = [phrase: RegExp, window: (found: string[], today: Date) => DateWindow | null]

/** The first rule that matches decides, so longer phrases come before the shorter ones that they contain. */
const RULES: Rule[] = [
  [/今天|today/i, (_, today) => dayWindow(0, today, 'today')],
  [/大前天/, (_, today) => dayWindow(-3, today, '3 days ago')],
  [/前天|day before yesterday/i, (_, today) => dayWindow(-2, today, 'day before yesterday')],
  [/昨[天晚]|yesterday|last night/i, (_, today) => dayWindow(-1, today, 'yesterday')],
  [
    // 上周一起 doesn't mean last Monday, but "together last week".
    new RegExp(`(${CHINESE_LAST}|[这本])个?${CHINESE_WEEKDAY}(?!(?<=一)起)`),
    ([, which, day], today) =>
      weekdayWindow(weeksBack(which!), CHINESE_WEEKDAYS.indexOf(day!.replace('天', '日')), today),
  ],
  [
    new RegExp(`\\b(last|this) (${WEEKDAYS.join('|')})\\b`, 'i'),
    ([, which, day], today) => weekdayWindow(weeksBack(which!), WEEKDAYS.indexOf(day!.toLowerCase()), today),
  ],
  [
    new RegExp(`(${CHINESE_LAST})个?(?:周|星期|礼拜)|last week`, 'i'),
    ([, which = '上'], today) => {
      const weeks = weeksBack(which)
      return windowOf(startOf('week', -weeks, today), startOf('week', 1 - weeks, today), weekName(weeks))
    },
  ],
  [
    /[这本]个?(?:周|星期|礼拜)|this week/i,
    (_, today) => untilTonight(startOf('week', 0, today), today, 'this week'),
  ],
  [
    /(上{1,2})个?月|last month/i,
    ([, which = '上'], today) => {
      const months = which.length
      const hint = months === 1 ? 'last month' : 'the month before last'
      return windowOf(startOf('month', -months, today), startOf('month', 1 - months, today), hint)
    },
  ],
  [/这个月|本月|this month/i, (_, today) => untilTonight(startOf('month', 0, today), today, 'this month')],
  [
    /(?<!\d)(\d{1,2})(?:\s*天前|\s*days?\s+ago)/i,
    ([, days], today) => dayWindow(-Number(days), today, `${Number(days)} days ago`),
  ],
  [
    /(?:过去|最近|近)\s*(\d{1,2})\s*天|\b(?:last|past)\s+(\d{1,2})\s+days/i,
    ([, chinese, english], today) => {
      const days = Number(chinese ?? english)
      return untilTonight(startOf('day', -days, today), today, `last ${days} days`)
    },
  ],
  [
    /(?:(20\d\d)\s*年\s*)?(?<!\d)(\d{1,2})\s*月\s*(\d{1,2})\s*[日号]/,
    ([phrase, year, month, day], today) =>
      specificDay(Number(month), Number(day), today, phrase!, Number(year) || undefined),
  ],
  [
    new RegExp(`\\b(${MONTH_NAME})\\.?\\s*(\\d{1,2})(?:st|nd|rd|th)?\\b(?:,?\\s+(20\\d\\d)\\b)?`, 'i'),
    ([phrase, name, day, year], today) =>
      specificDay(monthNumber(name!), Number(day), today, phrase!, Number(year) || undefined),
  ],
  [
    /(?:(20\d\d)\s*年\s*)?(?<!\d)(\d{1,2})月(初|中旬?|[底末])/,
    ([phrase, year, month, part], today) =>
      partOfMonth(Number(month), part!, today, phrase!, Number(year) || undefined),
  ],
]

/** The days that a text names; null when it names none. */
export function dateWindow(text: string, now = Date.now()): DateWindow | null {
  for (const [phrase, window] of RULES) {
    const found = phrase.exec(text)
    if (found) return window(found, new Date(now))
  }
  return null
}

const PHRASES = RULES.map(([phrase]) => new RegExp(phrase, `${phrase.flags}g`))

/** The text without the words that name days, for a search by its other words. */
export function withoutDays(text: string): string {
  return PHRASES.reduce((rest, phrase) => rest.replace(phrase, ' '), text)
}

function windowOf(from: number, end: number, hint: string): DateWindow {
  return { from, to: end - 1, hint }
}

function dayWindow(offset: number, today: Date, hint: string): DateWindow {
  return windowOf(startOf('day', offset, today), startOf('day', offset + 1, today), hint)
}

function untilTonight(from: number, today: Date, hint: string): DateWindow {
  return windowOf(from, startOf('day', 1, today), hint)
}

/** 上 means last week, 上上 the week before last. */
function weeksBack(which: string): number {
  if (which.startsWith('上')) return which.length
  return which.toLowerCase() === 'last' ? 1 : 0
}

function weekName(weeksAgo: number): string {
  return ['this week', 'last week', 'the week before last'][weeksAgo]!
}

function weekdayWindow(weeksAgo: number, weekday: number, today: Date): DateWindow {
  const sinceMonday = (today.getDay() + 6) % 7
  return dayWindow(weekday - sinceMonday - 7 * weeksAgo, today, `${weekName(weeksAgo)}, day ${weekday + 1}`)
}

/** A day of the year. Without `year`, the latest such day that isn't after tomorrow. */
function specificDay(
  month: number,
  day: number,
  today: Date,
  hint: string,
  year?: number,
): DateWindow | null {
  if (month < 1 || month > 12 || day < 1 || day > 31) return null
  const thisYear = new Date(today.getFullYear(), month - 1, day)
  const isAhead = thisYear.getTime() > startOf('day', 1, today)
  const from = new Date(year ?? today.getFullYear() - (isAhead ? 1 : 0), month - 1, day)
  return dayWindow(0, from, hint)
}

function partOfMonth(
  month: number,
  part: string,
  today: Date,
  hint: string,
  year?: number,
): DateWindow | null {
  if (month < 1 || month > 12) return null
  const isAhead = month - 1 > today.getMonth()
  const inYear = year ?? today.getFullYear() - (isAhead ? 1 : 0)
  const length = new Date(inYear, month, 0).getDate()
  const first = part === '初' ? 1 : part.startsWith('中') ? 11 : length - 9
  const from = new Date(inYear, month - 1, first).getTime()
  return windowOf(from, new Date(inYear, month - 1, first + 10).getTime(), hint)
}
