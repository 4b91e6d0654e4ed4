import type { Schedule } from '../../../shared/contract/schedules.ts'
import { dueDate } from '../../../shared/dates/due-dates.ts'
import { textIn } from '../../../shared/interface-language.ts'
import { reminderText } from '../../../shared/tasks/plain-reminder.ts'
import { inOneLine, localDateStamp } from '../../../shared/text.ts'
import { languageOfOpening } from '../../../shared/words/language-of-text.ts'
import { recordRunDelivered } from '../../tasks/schedules/record-runs.ts'
import { deliver, wasDelivered } from './deliver.ts'

/** Delivers a scheduled task that is a plain reminder, without asking a model. */
export async function remind(schedule: Schedule): Promise<void> {
  const name = inOneLine(asOfToday(schedule))
  const content = textIn(languageOfOpening(name), { en: `Reminder: ${name}`, zh: `提醒你：${name}` })
  if (await wasDelivered(schedule, name)) recordRunDelivered(schedule.id)
  else await deliver(schedule, { content, quotesOthers: false }, { title: name })
}

const TODAY: [laterDay: RegExp, today: string][] = [
  [/大?后天/, '今天'],
  [/(?:the )?day after tomorrow/i, 'today'],
  [/明(?=[天日早晚儿])/, '今'],
  [/tomorrow night/i, 'tonight'],
  [/tomorrow (?=morning|afternoon|evening)/i, 'this '],
  [/tomorrow/i, 'today'],
]

/** On the day itself, "Call Lena tomorrow at 3pm" has to say "today", or the user would wait for another day. */
function asOfToday(schedule: Schedule): string {
  const text = reminderText(schedule)
  const { spec, createdAt } = schedule
  const written = new Date(createdAt)
  const isOfToday = spec.kind === 'once' && dueDate(text, written)?.date === localDateStamp()
  if (!isOfToday || localDateStamp(written) === localDateStamp()) return text
  const [laterDay = '', today = ''] = TODAY.find(([pattern]) => pattern.test(text)) ?? []
  return text.replace(laterDay, today)
}
