// How it is written when a scheduled task runs, for the user on a card and for language models. The lists of tasks have their own, shorter
// words.

import type { ScheduleSpec } from '../contract/bot-schedules.ts'
import { CHINESE_WEEKDAYS, isWorkWeek, ordinal, WEEKDAY_NAMES, WEEKDAYS } from '../dates/calendar-words.ts'
import { chineseDate, dayAndTime, shortDate, timeOfDay } from '../dates/day-labels.ts'
import { atLocal, dayOf, timeOfMinutes } from '../dates/days.ts'
import { type InterfaceLanguage, textIn } from '../interface-language.ts'

type Repeated = Exclude<ScheduleSpec, { kind: 'once' }>

/** "weekdays at 09:00" or "monthly, last Friday at 17:00", for a language model. */
export function describeSpec(spec: ScheduleSpec): string {
  if (spec.kind === 'once') return `once at ${dayAndTime(spec.at)}`
  return `${rhythm(spec)} at ${timeOfMinutes(spec.hh * 60 + spec.mm)}`
}

function rhythm(spec: Repeated): string {
  switch (spec.kind) {
    case 'daily':
      if (!spec.days?.length) return 'daily'
      return isWorkWeek(spec.days) ? 'weekdays' : spec.days.map((day) => WEEKDAYS[day]).join('/')
    case 'weekly':
      return `every ${WEEKDAY_NAMES[spec.dow]}`
    case 'monthly':
      if ('nth' in spec) return `monthly, ${ordinal(spec.nth)} ${WEEKDAY_NAMES[spec.dow]}`
      return `monthly on the ${ordinal(spec.day)}${spec.day === -1 ? ' day' : ''}`
    case 'every':
      return `every ${spec.n} days`
  }
}

/** Returns, for example, "Mon, Nov 16". The year is added if it is not the current one. */
function dayText(moment: number, language: InterfaceLanguage): string {
  const date = new Date(moment)
  const year = date.getFullYear()
  const isThisYear = year === new Date().getFullYear()
  return textIn(language, {
    en: `${WEEKDAYS[date.getDay()]}, ${shortDate(moment)}${isThisYear ? '' : ` ${year}`}`,
    zh: `${isThisYear ? '' : `${year}年`}${chineseDate(date)} ${chineseDay(date.getDay())}`,
  })
}

/**
 * "every Mon, Wed at 09:05", for a card. It may be read days later, so it names the day instead of "tomorrow".
 */
export function specText(spec: ScheduleSpec, language: InterfaceLanguage): string {
  if (spec.kind === 'once') {
    const [day, time] = [dayText(spec.at, language), timeOfDay(new Date(spec.at))]
    return textIn(language, { en: `${day}, ${time}`, zh: `${day} ${time}` })
  }
  const time = timeOfMinutes(spec.hh * 60 + spec.mm)
  return textIn(language, { en: `${englishDays(spec)} at ${time}`, zh: `${chineseDays(spec)} ${time}` })
}

function beginsLater<T extends { firstDay?: string }>(spec: T): spec is T & { firstDay: string } {
  return spec.firstDay !== undefined && spec.firstDay > dayOf(Date.now())
}

function englishDays(spec: Repeated): string {
  switch (spec.kind) {
    case 'daily':
      return `every ${spec.days?.map((day) => WEEKDAYS[day]).join(', ') || 'day'}`
    case 'weekly':
      return `every ${WEEKDAYS[spec.dow]}`
    case 'every':
      return `every ${spec.n} days${beginsLater(spec) ? ` from ${dayText(atLocal(spec.firstDay), 'en')}` : ''}`
    case 'monthly':
      if ('day' in spec) return spec.day < 0 ? 'monthly on the last day' : `monthly on day ${spec.day}`
      return `monthly on the ${ordinal(spec.nth)} ${WEEKDAYS[spec.dow]}`
  }
}

function chineseDays(spec: Repeated): string {
  switch (spec.kind) {
    case 'daily':
      return `每${spec.days?.map(chineseDay).join('、') || '天'}`
    case 'weekly':
      return `每${chineseDay(spec.dow)}`
    case 'every':
      return `${beginsLater(spec) ? `${dayText(atLocal(spec.firstDay), 'zh')}起` : ''}每${spec.n}天`
    case 'monthly':
      if ('day' in spec) return spec.day < 0 ? '每月最后一天' : `每月${spec.day}日`
      return `每月${spec.nth < 0 ? '最后一' : `第${spec.nth}`}个${chineseDay(spec.dow)}`
  }
}

const chineseDay = (day: number) => `周${CHINESE_WEEKDAYS[day]}`
