// Sets reminders for requests such as "Remind me tomorrow at 9 to pay the rent". If the matter or the time is missing, the
// user is asked for it.

import { dueDate } from '../../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { partOfDay } from '../answers/dates.ts'
import { upper } from '../answers/wording.ts'
import { doAndTell, type Move } from './move.ts'
import type { Talk } from './talk.ts'

/** The assistant's questions about a reminder. The user's next message answers them. */
const WHAT = /^(?:What should I remind you of\?|要我提醒你什么？)/
const WHEN = /^(?:When should I remind you\?|什么时候提醒你？|Which day and time\?|哪天几点？)/

const REQUEST = /remind me|提醒我|设个提醒|set me a reminder/i
const ANOTHER_TIME = /^(?:another time|另选时间)$/i
/** The instruction of reminders that earlier versions of the application have stored. */
const DUE = /^(?:remind (?:me|the user)|提醒(?:我|用户))[\s:：,，]*(?:(?:to|about|of|that)\s)?/i
/** Messages that don't answer the question what to remind of. */
const GOES_ON = /[?？]$|^(?:no\b|never mind|nothing|cancel|forget it|算了|不用|取消)/i

export function isAboutReminder({ question, before, isTask }: Talk): boolean {
  if (isTask) return DUE.test(question)
  const reply = before.at(-1)?.text ?? ''
  if (REQUEST.test(question)) return true
  if (WHAT.test(reply)) return !GOES_ON.test(question)
  return WHEN.test(reply) && (ANOTHER_TIME.test(question) || specOf(question) !== null)
}

export function remind(talk: Talk): Move {
  const { question, before, language, isTask } = talk
  if (isTask) return `${textIn(language, { en: 'Reminder: ', zh: '提醒你：' })}${question.replace(DUE, '')}`
  if (ANOTHER_TIME.test(question)) return textIn(language, { en: 'Which day and time?', zh: '哪天几点？' })
  const isTimeOnly = WHEN.test(before.at(-1)?.text ?? '') && !REQUEST.test(question)
  const matter = isTimeOnly ? matterBefore(talk) : matterOf(question)
  if (!matter) return textIn(language, { en: 'What should I remind you of?', zh: '要我提醒你什么？' })
  const spec = specOf(question)
  if (spec) {
    return doAndTell(talk, 'schedule_task', { title: matter, instruction: `Remind me: ${matter}`, spec })
  }
  const ask = textIn(language, { en: 'When should I remind you?', zh: '什么时候提醒你？' })
  return [ask, '', ...slots(language).map((slot) => `>>> ${slot}`)].join('\n')
}

/** What the user wanted to be reminded of, from an earlier message. */
function matterBefore({ before }: Talk): string {
  const said = before.filter(({ role, text }) => role === 'user' && !ANOTHER_TIME.test(text))
  return said.map(({ text }) => matterOf(text)).findLast(Boolean) ?? ''
}

const ENGLISH_TIMES = [
  '(?:(?:on|by|next|this|every) )?(?:today|tomorrow|tonight|(?:mon|tues|wednes|thurs|fri|satur|sun)day)',
  '(?:in the|this|every|at) (?:day|weekday|workday|morning|noon|afternoon|evening)',
  '(?<=tomorrow |day )(?:morning|noon|afternoon|evening)',
  'in (?:\\d+|an?|half an) (?:min(?:ute)?s?|hours?)',
  '(?:at|by) \\d{1,2}(?::\\d\\d)?(?:\\s*[ap]m)?',
  '\\d{1,2}(?::\\d\\d(?:\\s*[ap]m)?|\\s*[ap]m)',
]
const CHINESE_TIMES = [
  ...['今天', '明天', '后天', '明早', '今晚', '早上', '上午', '中午', '下午', '晚上', '每天', '每个?工作日'],
  ...[
    '下?个?周[一二三四五六日天]',
    '\\d{1,2}[点:：](?:\\d{2}分?|半)?',
    '(?<=[午上晚早天])[一二两三四五六七八九十]{1,2}点半?',
    '(?:\\d+|半|一)个?(?:分钟|小时)[后之]后?',
  ],
]
const TIMES = new RegExp(`\\b(?:${ENGLISH_TIMES.join('|')})\\b|${CHINESE_TIMES.join('|')}`, 'gi')

/** The matter of a reminder, without the words for its time. */
function matterOf(words: string): string {
  const matter = words
    .replace(/^.*?(?:remind me|提醒我|设个提醒|set me a reminder)/i, '')
    .replace(TIMES, '')
    .replace(/\s+/g, ' ')
    .replace(/^[\s,，。]*(?:(?:to|that|about|of)\s+)?/i, '')
    .replace(/[\s,，.。!！]+$/, '')
  return upper(matter)
}

const IN_A_WHILE = /\bin (\d+|an?|half an) (min|hour)|(\d+|半|一)个?(分钟|小时)[后之]/i
const EVERY_DAY = /\bevery (?:day|morning|evening)\b|\bdaily\b|每天/i
const WORKDAYS = /\bevery (?:weekday|workday)\b|每个?工作日/i
/** Finds hours without minutes, as in "at 9". */
const HOUR = /(\bat \d{1,2})(?![:\d]|\s*[ap]\.?m)/i
const WEEKLY = /\bevery \w+day\b|每(?:周|星期)/i
const MORNING = '09:00'
const HOUR_MS = 3_600_000

/** The timing that the words describe; null if they name no time. */
function specOf(said: string): Record<string, unknown> | null {
  const words = said.replace(HOUR, '$1:00')
  const [, count, unit, chineseCount, chineseUnit] = IN_A_WHILE.exec(words) ?? []
  if (unit || chineseUnit) {
    const amount =
      { half: 0.5, 'half an': 0.5, 半: 0.5 }[count ?? chineseCount!] ?? (Number(count ?? chineseCount) || 1)
    const isHours = /^(?:hour|小时)/i.test(unit ?? chineseUnit!)
    return { kind: 'once', at: Date.now() + amount * (isHours ? HOUR_MS : HOUR_MS / 60) }
  }
  const due = dueDate(words)
  const part = partOfDay(words)
  const time = due?.time ?? part ?? MORNING
  const [hh, mm] = time.split(':').map(Number)
  if (WORKDAYS.test(words)) return { kind: 'daily', hh, mm, days: [1, 2, 3, 4, 5] }
  if (EVERY_DAY.test(words)) return { kind: 'daily', hh, mm }
  if (!due && !part) return null
  const day = due?.date ?? localDateStamp()
  if (due && WEEKLY.test(words)) return { kind: 'weekly', dow: new Date(`${day}T00:00`).getDay(), hh, mm }
  const hasPassed = new Date(`${day}T${time}`).getTime() <= Date.now()
  return hasPassed ? { kind: 'once', at: Date.now() + HOUR_MS } : { kind: 'once', atLocal: `${day} ${time}` }
}

/** Suggestions for the time of a reminder. */
function slots(language: InterfaceLanguage): string[] {
  const isWorkingDay = new Date().getHours() < 17
  return textIn(language, {
    en: [...(isWorkingDay ? ['Today at 17:30'] : []), 'Tomorrow at 9:00', 'Another time'],
    zh: [...(isWorkingDay ? ['今天 17:30 下班前'] : []), '明早 9:00 上班前', '另选时间'],
  })
}
