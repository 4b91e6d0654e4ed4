// Answers questions such as "What's on my calendar tomorrow?". Usually the application has already added the events to the
// question. Otherwise, Apple Calendar is asked.

import { dueDate, dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { eventLocalDate } from '../../../src/shared/dates/event-times.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { upper } from '../answers/wording.ts'
import { momentWords, readMoment } from './moments.ts'
import { call, type Move } from './move.ts'
import type { Talk } from './talk.ts'

interface Event {
  start: number
  /** The last day that the event takes. */
  lastDay: string
  isAllDay: boolean
  title: string
}

/** The events that are known; null if the calendar has to be asked first. */
export function eventsIn(talk: Talk): Event[] | null {
  const [, listed] = /LIVE CALENDAR — .*\n((?:[-(].*\n?)*)/.exec(talk.context) ?? []
  if (listed !== undefined) return [...listed.matchAll(LINE)].map(eventOfLine)
  const read = talk.calls.find(({ args }) => args.skill_id === CALENDAR)?.result
  return read === undefined ? null : [...read.matchAll(ENTRY)].map(eventOfEntry)
}

const UNTIL = '(?: – \\w+, (\\w+ \\d+)(?:, \\d\\d:\\d\\d)?)?'
const LINE = new RegExp(
  `^- \\w+, (\\w+ \\d+)(?:, (\\d\\d:\\d\\d)(?:–\\d\\d:\\d\\d)?)?${UNTIL}(?: \\(all day\\))? (.*)$`,
  'gm',
)
const ENTRY = /"summary":"(.*?)","start_date":"(.*?)"/g

const HALF_A_YEAR_MS = 183 * 86_400_000

/** The application doesn't name the year, and the next days may be in another one. */
function nearestMoment(words: string): number {
  const date = new Date(readMoment(words))
  const ahead = date.getTime() - Date.now()
  if (Math.abs(ahead) > HALF_A_YEAR_MS) date.setFullYear(date.getFullYear() - Math.sign(ahead))
  return date.getTime()
}

function eventOfLine([, day, time, last, title]: RegExpExecArray): Event {
  const start = nearestMoment(`${day}, ${time ?? '00:00'}`)
  const lastDay = localDateStamp(new Date(last ? nearestMoment(`${last}, 00:00`) : start))
  return { start, lastDay, isAllDay: !time, title: title! }
}

function eventOfEntry([, title, day]: RegExpExecArray): Event {
  const start = eventLocalDate(day!)?.getTime() ?? 0
  const lastDay = localDateStamp(new Date(start))
  return { start, lastDay, isAllDay: !day!.includes('T'), title: title! }
}

const CALENDAR = 'apple-calendar'

export const askCalendar = () =>
  call('call_skill', { skill_id: CALENDAR, tool_name: 'list_upcoming', arguments: { days: 7 } })

export function whatIsOn(talk: Talk): Move {
  const { question, context, language } = talk
  if (context.includes('LIVE CALENDAR: '))
    return textIn(language, { en: "I can't read your calendar right now.", zh: '现在读不到你的日历。' })
  const events = eventsIn(talk)
  if (!events) return askCalendar()
  const day = dueDate(question)?.date
  const wanted = events.filter(
    ({ start, lastDay }) => !day || (localDateStamp(new Date(start)) <= day && day <= lastDay),
  )
  if (wanted.length > 0) return wanted.map((event) => `- ${eventWords(event, language)}`).join('\n')

  const name = day
    ? dueLabel(day, undefined, language).text
    : textIn(language, { en: 'the next seven days', zh: '接下来七天' })
  const next = events[0] ? eventWords(events[0], language) : ''
  return textIn(language, {
    en: `Nothing ${name === 'Today' ? 'more today' : `on your calendar for ${name.toLowerCase()}`}.${next && ` Next: ${next}`}`,
    zh: `${name}没有安排。${next && `下一个是${next}`}`,
  })
}

/** An event in words, such as "Tomorrow 10:00: Dentist". */
export function eventWords({ start, isAllDay, title }: Event, language: InterfaceLanguage): string {
  const moment = momentWords(start, language)
  return `${upper(isAllDay ? moment.replace(/,? 00:00$/, '') : moment)}${textIn(language, { en: ': ', zh: '：' })}${title}`
}
