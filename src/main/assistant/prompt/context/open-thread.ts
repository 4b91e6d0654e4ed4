/*
 * Offers the model one open action item to bring up again when the chat resumes after a long
 * pause. The pause is checked first, so a chat without one never looks up action items, and each
 * missing piece ends in an empty text.
 */
import type { BotMessage } from '../../../../shared/contract/bot-chat.ts'
import { clip, inOneLine } from '../../../../shared/text.ts'
import { listUnansweredActions } from '../../../followups/closed-lines.ts'
import { lineFromMeeting } from '../../../meetings/summary/keep-marks.ts'
import { titleAndDay } from '../../../tasks/action-items.ts'

const LONG_SILENCE_MS = 6 * 60 * 60 * 1000
const MEETINGS = 10
const ITEMS = 3
const WORDS_CHARS = 200

/** After a long silence, gives the model an open action item that it may ask about. Otherwise the text is empty. */
export async function openThread(rows: readonly BotMessage[]): Promise<string> {
  // The last row is the message being answered, so the silence runs from the row before it; a
  // first message has none.
  const before = rows.at(-2)
  if (!before || Date.now() - before.ts < LONG_SILENCE_MS) return ''
  const open = (await listUnansweredActions(MEETINGS, ITEMS)).at(-1)
  if (!open) return ''
  const words = (text: string) => clip(inOneLine(text), WORDS_CHARS)
  return `It's been a while since you two last talked. If it fits NATURALLY in your reply (and their message isn't urgent/task-focused), follow up once on this specific open thread, in your own words: “${lineFromMeeting(open.meetingId, open.text, words(open.text))}” (from “${titleAndDay(words(open.meetingTitle), open.startedAt)}”). Reference the actual thing warmly; never say "according to my records". If it doesn't fit, skip it.`
}
