import type { Schedule } from '../../../shared/contract/schedules.ts'
import { shortDateIn, whenLabel } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import { dueDate } from '../../../shared/dates/due-dates.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { reminderText } from '../../../shared/tasks/plain-reminder.ts'
import { inOneLine, localDateStamp } from '../../../shared/text.ts'
import { languageOfOpening } from '../../../shared/words/language-of-text.ts'
import { recordRunDelivered } from '../../tasks/schedules/record-runs.ts'
import { lateSince } from '../../tasks/schedules/run-state.ts'
import { deliver, wasDelivered } from './deliver.ts'

/** Delivers a scheduled task that is a plain reminder, without asking a model. */
export async function remind(schedule: Schedule): Promise<void> {
  const lateAt = lateSince(schedule, Date.now())
  const name = inOneLine(asOfToday(schedule))
  const language = languageOfOpening(name)
  const opening = lateAt === null ? REMINDER : lateReminder(lateAt)
  const content = `${textIn(language, opening)}${name}`
  if (await wasDelivered(schedule, name)) recordRunDelivered(schedule.id)
  else await deliver(schedule, { content, quotesOthers: false }, { title: name })
}

const REMINDER: Texts = { en: 'Reminder: ', zh: '提醒你：' }

/** Says when a reminder was due, since its words count from then: "Leave for the train in 10 minutes". */
const lateReminder = (dueAt: number): Texts => ({
  en: `Late reminder, due ${whenLabel(dueAt, 'en')}: `,
  zh: `迟到的提醒，原定${whenLabel(dueAt, 'zh')}：`,
})

const TODAY: [laterDay: RegExp, today: string][] = [
  [/大?后天/, '今天'],
  [/(?:the )?day after tomorrow/i, 'today'],
  [/明(?=[天日早晚儿])/, '今'],
  [/tomorrow night/i, 'tonight'],
  [/tomorrow (?=morning|afternoon|evening)/i, 'this '],
  [/tomorrow/i, 'today'],
]

/** For a day that is over, as in a reminder that comes days too late. */
const DAY_WORDS =
  /(?:the )?day after tomorrow|(?:today|tomorrow)(?: (?:morning|afternoon|evening|night))?|tonight|大?后天|[今明](?:[天日]|(?=[早晚]))/i

/**
 * On the day itself, "Call Lena tomorrow at 3pm" has to say "today", or the user would wait for another day. Afterwards,
 * it names the date.
 */
function asOfToday(schedule: Schedule): string {
  const text = reminderText(schedule)
  const { spec, createdAt } = schedule
  const written = new Date(createdAt)
  const [date, today] = [dueDate(text, written)?.date, localDateStamp()]
  if (spec.kind !== 'once' || !date || date > today || localDateStamp(written) === today) return text
  if (date < today) {
    const day = atLocal(date)
    const on = { en: `on ${shortDateIn('en', day)}`, zh: shortDateIn('zh', day) }
    return text.replace(DAY_WORDS, textIn(languageOfOpening(text), on))
  }
  const [laterDay = '', sameDay = ''] = TODAY.find(([pattern]) => pattern.test(text)) ?? []
  return text.replace(laterDay, sameDay)
}
