// What a card shows of a scheduled task before the user approves a change of it. The card may be read days later, so it names the day
// instead of "tomorrow".

import type { ScheduleSpec } from '../../../../shared/contract/bot-schedules.ts'
import { CHINESE_WEEKDAYS, ordinal, WEEKDAYS } from '../../../../shared/dates/calendar-words.ts'
import { chineseDate, shortDate, timeOfDay } from '../../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, timeOfMinutes } from '../../../../shared/dates/days.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../../../shared/interface-language.ts'
import { text } from '../../../../shared/untrusted.ts'
import { validateSpec } from '../../../tasks/schedules/schedule-spec.ts'
import { findSchedule } from '../../../tasks/schedules/schedules.ts'
import type { CallOnCard, Labelled } from '../../tool.ts'
import type { HeldCall } from '../../turn.ts'
import { changedTiming, withLocalTime } from './schedule-timing.ts'
import { workerOnCard } from './schedule-worker.ts'

/** For a call that names an existing task by its id. The card shows the task's title in its place. */
export const taskOnCard =
  (label: Texts) =>
  ({ args }: HeldCall, language: InterfaceLanguage): CallOnCard => {
    const task = findSchedule(text(args.task))
    if (!task) return { title: [label, ''], fields: args }
    const { task: _, spec, agent, workspace, ...fields } = args
    const when = spec ? [whenIs(changedTiming(spec, task.spec), language)] : []
    return { title: [label, task.title], details: [...when, ...workerOnCard(args, language)], fields }
  }

export const whenIs = (spec: unknown, language: InterfaceLanguage): Labelled => [
  { en: 'When', zh: '时间' },
  timing(spec, language),
]

/** An invalid timing is shown as it stands in the call. */
function timing(spec: unknown, language: InterfaceLanguage): string {
  try {
    return specText(validateSpec(withLocalTime(spec)), language)
  } catch {
    return JSON.stringify(spec) ?? ''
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

/** Returns, for example, "every Mon, Wed at 09:05". */
function specText(spec: ScheduleSpec, language: InterfaceLanguage): string {
  if (spec.kind === 'once') {
    const [day, time] = [dayText(spec.at, language), timeOfDay(new Date(spec.at))]
    return textIn(language, { en: `${day}, ${time}`, zh: `${day} ${time}` })
  }
  const time = timeOfMinutes(spec.hh * 60 + spec.mm)
  return textIn(language, { en: `${englishDays(spec)} at ${time}`, zh: `${chineseDays(spec)} ${time}` })
}

type Repeated = Exclude<ScheduleSpec, { kind: 'once' }>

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
