import { dueDate } from '../../../src/shared/due-dates.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { upper } from '../answers/wording.ts'
import { call, forUser, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

// "Remind me tomorrow at 9 to pay the rent": what and when, asked for where it was not said.

/** An answer to one of these goes on with the reminder. */
const WHAT = /^(?:What should I remind you of\?|要我提醒你什么？)/
const WHEN = /^(?:When should I remind you\?|什么时候提醒你？)/

export function isAboutReminder({ question, before }: Talk): boolean {
  const reply = before.at(-1)?.text ?? ''
  if (/remind me|提醒我|设个提醒|set me a reminder/i.test(question)) return true
  return WHAT.test(reply) || (WHEN.test(reply) && specOf(question) !== null)
}

export function remind(talk: Talk): Move {
  const { question, before, chinese } = talk
  const made = resultOf(talk, 'schedule_task')
  if (made) return forUser(made)
  const isTimeOnly = WHEN.test(before.at(-1)?.text ?? '')
  const matter = matterOf(isTimeOnly ? before.findLast(({ role }) => role === 'user')!.text : question)
  if (!matter || /设个|^Set me/.test(matter)) {
    return chinese ? '要我提醒你什么？' : 'What should I remind you of?'
  }
  const spec = specOf(question)
  if (spec) {
    const instruction = chinese ? `提醒我：${matter}` : `Remind me: ${matter}`
    return call('schedule_task', { title: matter, instruction, spec })
  }
  const ask = chinese ? '什么时候提醒你？' : 'When should I remind you?'
  return [ask, '', ...slots(chinese).map((slot) => `>>> ${slot}`)].join('\n')
}

const ENGLISH_TIMES = [
  ...['today', 'tomorrow', 'tonight', 'morning', 'noon', 'afternoon', 'evening', 'day', 'weekday'],
  ...['(?:mon|tues|wednes|thurs|fri|satur|sun)day', '\\d+ (?:minutes?|hours?)'],
  '\\d{1,2}(?::\\d\\d)?\\s*(?:[ap]m)?',
]
const CHINESE_TIMES = [
  ...['今天', '明天', '后天', '明早', '今晚', '早上', '上午', '中午', '下午', '晚上', '每天', '每个?工作日'],
  ...[
    '下?个?周[一二三四五六日天]',
    '\\d{1,2}[点:：](?:\\d{2}分?|半)?',
    '(?:\\d+|半|一)个?(?:分钟|小时)[后之]后?',
  ],
]
const TIMES = new RegExp(
  `\\b(?:(?:to|by|on|at|in|every|next|this)\\s+)?(?:${ENGLISH_TIMES.join('|')})\\b|${CHINESE_TIMES.join('|')}`,
  'gi',
)

/** What a reminder is about, without when it comes. */
function matterOf(words: string): string {
  const matter = words
    .replace(/^.*?(?:remind me|提醒我)/i, '')
    .replace(TIMES, '')
    .replace(/\s+/g, ' ')
    .replace(/^[\s,，。]*(?:(?:to|that|about|of)\s+)?/i, '')
    .replace(/[\s,，.。!！]+$/, '')
  return upper(matter)
}

const IN_A_WHILE = /\bin (\d+|an?|half an) (min|hour)|(\d+|半|一)个?(分钟|小时)[后之]/i
const EVERY_DAY = /\bevery (?:day|morning|evening)\b|\bdaily\b|每天/i
const WORKDAYS = /\bevery (?:weekday|workday)\b|每个?工作日/i
/** "At 9" */
const HOUR = /(\bat \d{1,2})(?![:\d]|\s*[ap]\.?m)/i
const MORNING = '09:00'

/** Null when the words name no time at all. */
function specOf(said: string): Record<string, unknown> | null {
  const words = said.replace(HOUR, '$1:00')
  const [, count, unit, chineseCount, chineseUnit] = IN_A_WHILE.exec(words) ?? []
  if (unit || chineseUnit) {
    const amount =
      { half: 0.5, 'half an': 0.5, 半: 0.5 }[count ?? chineseCount!] ?? (Number(count ?? chineseCount) || 1)
    const minutes = /^(?:hour|小时)/i.test(unit ?? chineseUnit!) ? 60 : 1
    return { kind: 'once', at: Date.now() + amount * minutes * 60_000 }
  }
  const due = dueDate(words)
  const [hh, mm] = (due?.time ?? MORNING).split(':').map(Number)
  if (WORKDAYS.test(words)) return { kind: 'daily', hh, mm, days: [1, 2, 3, 4, 5] }
  if (EVERY_DAY.test(words)) return { kind: 'daily', hh, mm }
  if (!due) return null
  return { kind: 'once', atLocal: `${due.date} ${due.time ?? MORNING}` }
}

/** Times that a person would choose for something without one. */
function slots(chinese: boolean): string[] {
  const isWorkingDay = new Date().getHours() < 17
  const tomorrow = localDateStamp(new Date(Date.now() + 86_400_000))
  return chinese
    ? [...(isWorkingDay ? ['今天 17:30 下班前'] : []), '明早 9:00 上班前', '另选时间']
    : [...(isWorkingDay ? ['Today at 17:30'] : []), `Tomorrow at 9:00 (${tomorrow})`, 'Another time']
}
