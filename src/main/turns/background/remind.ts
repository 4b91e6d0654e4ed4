import type { Schedule } from '../../../shared/contract/schedules.ts'
import { dueDate } from '../../../shared/due-dates.ts'
import { reminderText } from '../../../shared/plain-reminder.ts'
import { beginsInChinese, errMsg, inOneLine, localDateStamp } from '../../../shared/text.ts'
import { postAssistantNotice, postSystemNotice } from '../../chat/notices.ts'
import { notifyScheduled } from '../notify.ts'

/** Says a reminder aloud: in the conversation, where it stays, and over whatever the user does now. */
export async function remind(schedule: Schedule): Promise<void> {
  const { id } = schedule
  // In one line, so that no words of it become buttons below the message.
  const name = inOneLine(asOfToday(schedule))
  const text = beginsInChinese(name) ? `提醒你：${name}` : `Reminder: ${name}`
  try {
    // Both at once, so that no row of another reminder comes between them.
    await Promise.all([postSystemNotice(`⏰ ${name}`), postAssistantNotice(text)])
  } catch (error) {
    console.error(`[schedules] ${id} rings, but is missing in the conversation: ${errMsg(error)}`)
  }
  notifyScheduled(name, text)
}

const TODAY: [laterDay: RegExp, today: string][] = [
  [/大?后天/, '今天'],
  [/(?:the )?day after tomorrow/i, 'today'],
  [/明(?=[天日早晚儿])/, '今'],
  [/tomorrow night/i, 'tonight'],
  [/tomorrow (?=morning|afternoon|evening)/i, 'this '],
  [/tomorrow/i, 'today'],
]

/** "Call Lena tomorrow at 3pm" rings on that day, and would send the user away for another. */
function asOfToday(schedule: Schedule): string {
  const text = reminderText(schedule)
  const { spec, createdAt } = schedule
  const written = new Date(createdAt)
  const isOfToday = spec.kind === 'once' && dueDate(text, written)?.date === localDateStamp()
  if (!isOfToday || localDateStamp(written) === localDateStamp()) return text
  const [laterDay = '', today = ''] = TODAY.find(([pattern]) => pattern.test(text)) ?? []
  return text.replace(laterDay, today)
}
