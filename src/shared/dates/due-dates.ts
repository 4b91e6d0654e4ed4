// Due dates of sticky notes: finds them in free text, in Chinese and English, and writes them as short labels.

import { type InterfaceLanguage, textIn } from '../interface-language.ts'
import { localDateStamp } from '../text.ts'
import { pad2 } from '../two-digits.ts'
import { CHINESE_WEEKDAY, chineseWeekday, MONTH_NAME, monthNumber, WEEKDAYS } from './calendar-words.ts'
import { shortWeekday } from './day-labels.ts'

export interface DueReading {
  /** YYYY-MM-DD, local. */
  date: string
  /** HH:MM, only when the text names a time. */
  time?: string
  /** The words that name the day, or "time only". */
  hint: string
}

export interface DueBadge {
  text: string
  overdue: boolean
  /** Days from today, negative in the past; NaN if the date has another form. */
  days: number
}

interface DayRule {
  pattern: RegExp
  day: (match: RegExpExecArray, today: Date) => Date | null
}

const DAY_MS = 24 * 60 * 60 * 1000

const WEEKDAY = '(?:sun|mon|tues?|wed(?:s|nes)?|thu(?:rs?)?|fri|sat(?:ur)?)'

// The first rule whose pattern is found decides, even if it then returns no day.
const DAY_RULES: DayRule[] = [
  { pattern: /大后天/, day: (_, today) => addDays(today, 3) },
  { pattern: /后天|\bday after tomorrow\b/i, day: (_, today) => addDays(today, 2) },
  { pattern: /明[天日早晚儿]|\btomorrow\b/i, day: (_, today) => addDays(today, 1) },
  { pattern: /今[天日晚早儿]|\b(?:today|tonight)\b/i, day: (_, today) => today },
  {
    pattern: new RegExp(`下个?${CHINESE_WEEKDAY}`),
    day: (match, today) => weekdayOfNextWeek(chineseWeekday(match[1]!), today),
  },
  {
    pattern: new RegExp(`[这本]?${CHINESE_WEEKDAY}`),
    day: (match, today) => comingWeekday(chineseWeekday(match[1]!), today),
  },
  {
    pattern: new RegExp(`\\bnext\\s+(${WEEKDAY})(?:day)?\\b`, 'i'),
    day: (match, today) => weekdayOfNextWeek(englishWeekday(match[1]!), today),
  },
  // "sat" and "sun" alone are more often words than days. Only a full name, or "this" or "on" before it, is taken for a day.
  {
    pattern: new RegExp(`\\b(?:(?:this|on)\\s+(${WEEKDAY})(?:day)?|(${WEEKDAY})day)\\b`, 'i'),
    day: (match, today) => comingWeekday(englishWeekday(match[1] ?? match[2]!), today),
  },
  {
    pattern: /(?<!\d)(\d+)\s*月\s*(\d+)\s*[日号]?/,
    day: (match, today) => monthAndDay(Number(match[1]), Number(match[2]), today),
  },
  {
    pattern: new RegExp(`\\b(${MONTH_NAME})\\.?\\s+(\\d{1,2})(?:st|nd|rd|th)?\\b`, 'i'),
    day: (match, today) => monthAndDay(monthNumber(match[1]!), Number(match[2]), today),
  },
  {
    pattern: /(?:^|[^\d/])(\d{1,2})\/(\d{1,2})(?![\d/])/,
    day: (match, today) => monthAndDay(Number(match[1]), Number(match[2]), today),
  },
  // 5号线 and 3号楼 are an underground line and a building, not days.
  {
    pattern: /(?:^|[^\d月])(\d{1,2})\s*号(?![线楼房室栋座位])/,
    day: (match, today) => dayOfMonth(Number(match[1]), today),
  },
]

/** The due day, and time if any, that a note names; null when it names neither. */
export function dueDate(text: string, now = new Date()): DueReading | null {
  const today = startOfDay(now)
  const { day, hint } = findDay(text.trim(), today)
  const time = findTime(text, hint)
  if (day) return { date: localDateStamp(day), ...(time && { time }), hint }
  if (!time) return null
  const passed = at(today, time) <= now
  return { date: localDateStamp(passed ? addDays(today, 1) : today), time, hint: 'time only' }
}

function findDay(text: string, today: Date): { day: Date | null; hint: string } {
  for (const { pattern, day } of DAY_RULES) {
    const match = pattern.exec(text)
    if (match) return { day: day(match, today), hint: match[0].trim() }
  }
  return { day: null, hint: '' }
}

const CLOCK =
  /(?:(凌晨|早上|早|上午|中午|下午|傍晚|晚上|晚)\s*)?(?<!\d)(\d{1,2})\s*(?:[:：]\s*(\d{2})(?!\d|\s*[ap]m\b)|点\s*(?:(半|一刻|三刻)|(\d{1,2})\s*分?)?)/i
const TWELVE_HOURS = /(?<!\d)(\d{1,2})(?::(\d{2}))?\s*([ap])m\b/i
const QUARTERS: Record<string, number> = { 半: 30, 一刻: 15, 三刻: 45 }

const DIGITS = '一二三四五六七八九'
/** Finds times in words such as 下午三点二十, but only after a day or a part of the day: 三点意见 means "three remarks". */
const SPELT_CLOCK = new RegExp(
  `(?<=凌晨|早上?|上午|中午|下午|傍晚|晚上?|[今明后]天|周[一二三四五六日天])([两十${DIGITS}]{1,2})点(零?[十${DIGITS}]{1,3}(?=分)|[二三四五]?十[${DIGITS}]?(?![${DIGITS}个位人]))?`,
)

/** The value of a Chinese number up to 59, such as 二十五. */
function spelt(number: string): number {
  const [tens, ones] = number.includes('十') ? number.split('十') : ['零', number]
  const digit = (sign = '') => DIGITS.indexOf(sign.replace('两', '二').replace('零', '') || ' ') + 1
  return (tens ? digit(tens) : 1) * 10 + digit(ones)
}

function findTime(words: string, dayWord: string): string | null {
  const text = words.replace(
    SPELT_CLOCK,
    (_, hour: string, minutes?: string) => `${spelt(hour)}点${minutes ? spelt(minutes) : ''}`,
  )
  const clock = CLOCK.exec(text)
  if (clock) {
    const [, written, hour, colonMinutes, quarter, minutes] = clock
    const part = written ?? (dayWord.includes('晚') ? '晚' : '')
    const isColonForm = colonMinutes !== undefined
    return clockTime(
      inTheDay(Number(hour), part, isColonForm),
      quarter ? QUARTERS[quarter]! : Number(colonMinutes ?? minutes ?? 0),
    )
  }
  const english = TWELVE_HOURS.exec(text)
  if (!english) return null
  const afternoon = english[3]!.toLowerCase() === 'p'
  return clockTime((Number(english[1]) % 12) + (afternoon ? 12 : 0), Number(english[2] ?? 0))
}

/** The hour on the 24-hour clock. `part` is the word for the part of the day that was written before the hour, such as 下午. */
function inTheDay(hour: number, part: string, isColonForm: boolean): number {
  if (/下午|傍晚|晚/.test(part)) return hour < 12 ? hour + 12 : hour
  if (part === '中午') return hour < 11 ? hour + 12 : hour
  // Without a word for the part of the day, 3点开会 is a meeting in the afternoon.
  if (!part && !isColonForm && hour >= 1 && hour <= 6) return hour + 12
  return hour
}

function clockTime(hour: number, minute: number): string | null {
  return hour <= 23 && minute <= 59 ? `${pad2(hour)}:${pad2(minute)}` : null
}

const DATE_FORM = /^(\d{4})-(\d{2})-(\d{2})$/

export function daysFromToday(date: string, now = new Date()): number {
  const parts = DATE_FORM.exec(date)
  if (!parts) return Number.NaN
  return daysBetween(startOfDay(now), new Date(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3])))
}

/** The label of a note's due date. */
export function dueLabel(
  date: string,
  time: string | undefined,
  language: InterfaceLanguage,
  now = new Date(),
): DueBadge {
  const days = daysFromToday(date, now)
  const parts = DATE_FORM.exec(date)
  const short = parts ? `${Number(parts[2])}/${Number(parts[3])}` : date
  const clock = time ? ` ${time}` : ''

  if (days < 0) {
    const late = textIn(language, { en: `${-days}d overdue`, zh: `已过 ${-days} 天` })
    return { text: `${late} · ${short}`, overdue: true, days }
  }
  if (days === 0) {
    const overdue = time ? at(startOfDay(now), time) < now : false
    return { text: textIn(language, { en: 'Today', zh: '今天' }) + clock, overdue, days }
  }
  if (days === 1)
    return { text: textIn(language, { en: 'Tomorrow', zh: '明天' }) + clock, overdue: false, days }
  if (days <= 6) {
    const weekday = shortWeekday(addDays(startOfDay(now), days), language)
    return { text: `${weekday} ${short}${clock}`, overdue: false, days }
  }
  return { text: short + clock, overdue: false, days }
}

const englishWeekday = (word: string) =>
  WEEKDAYS.findIndex((name) => word.toLowerCase().startsWith(name.toLowerCase()))

/** The next day with this weekday, today included. */
const comingWeekday = (weekday: number, today: Date) => addDays(today, (weekday - today.getDay() + 7) % 7)

/** Weeks begin on Monday: on a Sunday, next week begins tomorrow. */
const weekdayOfNextWeek = (weekday: number, today: Date) =>
  addDays(today, 7 - ((today.getDay() + 6) % 7) + ((weekday + 6) % 7))

function monthAndDay(month: number, day: number, today: Date): Date | null {
  if (month < 1 || month > 12 || day < 1 || day > 31) return null
  const thisYear = new Date(today.getFullYear(), month - 1, day)
  // A day up to a week ago is taken for this year's; an earlier one for next year's.
  return daysBetween(thisYear, today) > 7 ? new Date(today.getFullYear() + 1, month - 1, day) : thisYear
}

function dayOfMonth(day: number, today: Date): Date | null {
  if (day < 1 || day > 31) return null
  const thisMonth = new Date(today.getFullYear(), today.getMonth(), day)
  return thisMonth < today ? new Date(today.getFullYear(), today.getMonth() + 1, day) : thisMonth
}

const startOfDay = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate())

const addDays = (date: Date, days: number) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)

/** The number is rounded because a day has 23 or 25 hours when the clocks change. */
const daysBetween = (from: Date, to: Date) => Math.round((to.getTime() - from.getTime()) / DAY_MS)

function at(day: Date, time: string): Date {
  const [hour, minute] = time.split(':').map(Number)
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute)
}
