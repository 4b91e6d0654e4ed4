import type { Schedule } from '../../../shared/contract/schedules.ts'
import { reminderText } from '../../../shared/plain-reminder.ts'
import { errMsg, hasCjk, inOneLine } from '../../../shared/text.ts'
import { postAssistantNotice, postSystemNotice } from '../../chat/notices.ts'
import { notifyScheduled } from '../notify.ts'

/** Says a reminder aloud: in the conversation, where it stays, and over whatever the user does now. */
export async function remind(schedule: Schedule): Promise<void> {
  const { id, title, instruction } = schedule
  // In one line, so that no words of it become buttons below the message.
  const name = inOneLine(reminderText(schedule))
  const text = hasCjk(title + instruction) ? `提醒你：${name}` : `Reminder: ${name}`
  try {
    // Both at once, so that no row of another reminder comes between them.
    await Promise.all([postSystemNotice(`⏰ ${name}`), postAssistantNotice(text)])
  } catch (error) {
    console.error(`[schedules] ${id} rings, but is missing in the conversation: ${errMsg(error)}`)
  }
  notifyScheduled(name, text)
}
