// Writes dates and times for the answers of the assistant, and reads those that the application sends.

import { CHINESE_WEEKDAYS, WEEKDAY_NAMES } from '../../../src/shared/dates/calendar-words.ts'
import { chineseDate, timeOfDay, whenLabel } from '../../../src/shared/dates/day-labels.ts'
import { dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { pad2 } from '../../../src/shared/two-digits.ts'

/** A time in words, such as "tomorrow 09:00" or "明天 09:00". */
export function momentWords(ts: number, language: InterfaceLanguage): string {
  const date = new Date(ts)
  const due = dueLabel(localDateStamp(date), timeOfDay(date), 'zh')
  return textIn(language, {
    en: whenLabel(ts),
    // Only what is to be done can be overdue.
    zh: due.days < 0 ? `${chineseDate(date)} ${timeOfDay(date)}` : due.text,
  })
}

/** The timing of a reminder in words, such as "every weekday at 09:00". */
export function timingWords(spec: Record<string, unknown>, language: InterfaceLanguage): string {
  const { kind, at, atLocal, hh, mm, days, firstDay } = spec
  if (kind === 'once') return momentWords(typeof at === 'number' ? at : Date.parse(String(atLocal)), language)
  const time = `${pad2(Number(hh))}:${pad2(Number(mm))}`
  if (kind === 'monthly') {
    return textIn(language, {
      en: `on day ${spec.day} of every month at ${time}`,
      zh: `每月 ${spec.day} 日 ${time}`,
    })
  }
  // Of the rhythms that count days, only every second week is set here.
  const isSecond = kind === 'every'
  const dow = isSecond ? new Date(`${firstDay ?? localDateStamp()}T00:00`).getDay() : Number(spec.dow)
  const isWeekly = kind === 'weekly' || isSecond
  return textIn(language, {
    en: `every ${isSecond ? 'second ' : ''}${isWeekly ? WEEKDAY_NAMES[dow] : days ? 'weekday' : 'day'} at ${time}`,
    zh: `每${isSecond ? '两周的' : ''}${isWeekly ? `周${CHINESE_WEEKDAYS[dow]}` : days ? '个工作日' : '天'} ${time}`,
  })
}

/**
 * Reads a time in the form that the application uses for models: "Fri, Jan 1, 2027, 09:00". The present year is left out
 * there.
 */
export function readMoment(words: string): number {
  const hasYear = /\b20\d\d\b/.test(words)
  return Date.parse(hasYear ? words : words.replace(/, (?=\d\d:)/, `, ${new Date().getFullYear()}, `))
}
