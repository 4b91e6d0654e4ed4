// How dates and times are written, for people and for language models. What people read has a `language`, which is English
// unless a screen says otherwise.

import { type InterfaceLanguage, textIn } from '../interface-language.ts'
import { localDateStamp } from '../text.ts'
import { pad2 } from '../two-digits.ts'
import { CHINESE_WEEKDAYS, MONTH_NAMES, MONTHS, WEEKDAY_NAMES, WEEKDAYS } from './calendar-words.ts'

// Lists have thousands of these dates. `toLocaleDateString` isn't used, since it takes up to a millisecond for each.

/** Reads an ISO text or milliseconds; null if there is no valid time. */
function parsed(time: string | number | undefined): Date | null {
  const date = new Date(time || Number.NaN)
  return Number.isNaN(date.getTime()) ? null : date
}

/** Whether a date is that many days from now. */
function isDay(date: Date, days: number, now: Date): boolean {
  const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)
  return date.toDateString() === day.toDateString()
}

/** "Today", "Yesterday" or "September 29"; in other years than this one with the year. */
export function dayLabel(ts: number, language: InterfaceLanguage = 'en'): string {
  const date = new Date(ts)
  const now = new Date()
  if (isDay(date, 0, now)) return textIn(language, { en: 'Today', zh: '今天' })
  if (isDay(date, -1, now)) return textIn(language, { en: 'Yesterday', zh: '昨天' })
  if (language === 'zh') return calendarDateIn('zh', date.toISOString())
  return `${MONTH_NAMES[date.getMonth()]} ${date.getDate()}${yearUnlessThis(date, now)}`
}

/** "today 14:05", "tomorrow 09:00" or "Thu, Oct 9, 14:00"; in other years than this one with the year. */
export function whenLabel(ts: number, language: InterfaceLanguage = 'en', now = new Date()): string {
  const date = new Date(ts)
  const time = timeOfDay(date)
  if (isDay(date, 0, now)) return textIn(language, { en: `today ${time}`, zh: `今天 ${time}` })
  if (isDay(date, 1, now)) return textIn(language, { en: `tomorrow ${time}`, zh: `明天 ${time}` })
  if (isDay(date, -1, now)) return textIn(language, { en: `yesterday ${time}`, zh: `昨天 ${time}` })
  if (language === 'zh')
    return `${calendarDateIn('zh', date.toISOString())}${shortWeekday(date, 'zh')} ${time}`
  return dayAndTime(ts, now)
}

/** "Tue" or "周二". */
export function shortWeekday(date: Date, language: InterfaceLanguage): string {
  return textIn(language, { en: WEEKDAYS[date.getDay()]!, zh: `周${CHINESE_WEEKDAYS[date.getDay()]}` })
}

/** "Thu, Oct 9, 14:00"; in other years than this one with the year. For language models, which always need the date. */
export function dayAndTime(ts: number, now = new Date()): string {
  const date = new Date(ts)
  return `${WEEKDAYS[date.getDay()]}, ${shortDate(ts)}${yearUnlessThis(date, now)}, ${timeOfDay(date)}`
}

function yearUnlessThis(date: Date, now: Date): string {
  return date.getFullYear() === now.getFullYear() ? '' : `, ${date.getFullYear()}`
}

/** "Sep 29", or a dash if there is no date. */
export function shortDate(time: string | number | undefined): string {
  const date = parsed(time)
  return date ? `${MONTHS[date.getMonth()]} ${date.getDate()}` : '—'
}

/** "9月29日". */
export function chineseDate(date: Date): string {
  return `${date.getMonth() + 1}月${date.getDate()}日`
}

/** "Sep 29" or "9月29日", or a dash if there is no date. */
export function shortDateIn(language: InterfaceLanguage, time: string | number | undefined): string {
  const date = parsed(time)
  return date && language === 'zh' ? chineseDate(date) : shortDate(time)
}

/** "Sep 29" or "9月29日", in other years than this one with the year; empty if there is no date. */
export function calendarDateIn(language: InterfaceLanguage, time: string | undefined): string {
  const date = parsed(time)
  if (!date) return ''
  const [day, year] = [shortDateIn(language, date.getTime()), date.getFullYear()]
  if (year === new Date().getFullYear()) return day
  return textIn(language, { en: `${day}, ${year}`, zh: `${year}年${day}` })
}

/** "Tuesday, Sep 29". */
export function longDate(date = new Date(), language: InterfaceLanguage = 'en'): string {
  if (language === 'zh') return `${chineseDate(date)} ${weekdayName(date, 'zh')}`
  return `${weekdayName(date, 'en')}, ${shortDate(date.getTime())}`
}

/** "Tuesday, September 29, 2026". */
export function fullDate(date: Date): string {
  return `${weekdayName(date, 'en')}, ${MONTH_NAMES[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}`
}

/** "Tuesday · Sep 29". */
export function weekdayAndDate(date: Date, language: InterfaceLanguage = 'en'): string {
  return `${weekdayName(date, language)} · ${shortDateIn(language, date.getTime())}`
}

const weekdayName = (date: Date, language: InterfaceLanguage) =>
  textIn(language, { en: WEEKDAY_NAMES[date.getDay()]!, zh: `星期${CHINESE_WEEKDAYS[date.getDay()]}` })

/** "Sep 29 (Tuesday)" for a stored day such as "2026-09-29". */
export function dayWords(day: string): string {
  // `Date` reads a day without a time as midnight in UTC.
  const date = new Date(day)
  if (Number.isNaN(date.getTime())) return day
  return `${MONTHS[date.getUTCMonth()]} ${date.getUTCDate()} (${WEEKDAY_NAMES[date.getUTCDay()]})`
}

/** "14:05". */
export function timeOfDay(date: Date): string {
  return `${pad2(date.getHours())}:${pad2(date.getMinutes())}`
}

/** "9:05 a.m." or "09:05"; empty if there is no time. */
export function clockTime(time: string | undefined, language: InterfaceLanguage): string {
  const date = parsed(time)
  if (!date) return ''
  if (language === 'zh') return timeOfDay(date)
  const hours = date.getHours()
  return `${hours % 12 || 12}:${pad2(date.getMinutes())} ${hours < 12 ? 'a.m.' : 'p.m.'}`
}

/** "09:30 – 10:15"; only the start if there is no later end, and nothing if there is no start. */
export function timeSpan(startISO: string | undefined, endISO?: string): string {
  const [start, end] = [parsed(startISO), parsed(endISO)]
  if (!start) return ''
  const [from, to] = [timeOfDay(start), end && end > start ? timeOfDay(end) : '']
  return to && to !== from ? `${from} – ${to}` : from
}

/** The time that is left in a countdown: "2:05", or "59s" in the last minute. */
export function timeLeft(ms: number, language: InterfaceLanguage = 'en'): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  if (seconds < 60) return textIn(language, { en: `${seconds}s`, zh: `${seconds} 秒` })
  return `${Math.floor(seconds / 60)}:${pad2(seconds % 60)}`
}

/** "2026-10-29 14:05", for logs and for lists that are sorted by this text. */
export function stampOf(ts: number): string {
  const date = new Date(ts)
  return `${localDateStamp(date)} ${timeOfDay(date)}`
}

/** "14:05" for a message of today, otherwise "Sep 29, 14:05". */
export function messageTime(ts: number, language: InterfaceLanguage = 'en'): string {
  const date = new Date(ts)
  const time = timeOfDay(date)
  if (isDay(date, 0, new Date())) return time
  return textIn(language, { en: `${shortDate(ts)}, ${time}`, zh: `${chineseDate(date)} ${time}` })
}

/** "September 2026". */
export function monthYear(date: Date, language: InterfaceLanguage = 'en'): string {
  if (language === 'zh') return `${date.getFullYear()}年${date.getMonth() + 1}月`
  return `${MONTH_NAMES[date.getMonth()]} ${date.getFullYear()}`
}
