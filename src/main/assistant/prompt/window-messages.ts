// Turns the rows of the chat into messages for the model.

import type { ChatMessage } from '../../../shared/contract/assist.ts'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { counted } from '../../../shared/counts.ts'
import { shortDate, timeOfDay } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf } from '../../../shared/dates/days.ts'
import { excerpt } from '../../../shared/text.ts'

/** Longer answers of the assistant are cut to this length. */
const REPLY_CHARS = 1500
/**
 * The newest long answers are not cut: "translate it" means the last one, or the one before it if a scheduled brief has
 * come since.
 */
const WHOLE_REPLIES = 2

/** The attachments that the model still sees. They are added to the messages with which they were sent. */
interface Attached {
  withImages: readonly BotMessage[]
  withFiles: readonly BotMessage[]
  /** The text of all attached files, for the last message in `withFiles`. */
  documents: string
}

export function windowMessages(
  rows: readonly BotMessage[],
  { withImages, withFiles, documents }: Attached,
): ChatMessage[] {
  const isOld = ageTest(rows)
  const whole = rows.filter(isLongReply).slice(-WHOLE_REPLIES)
  return rows.map((row, at) => {
    // An answer needs no time of its own, since it came right after the question. And the fewer answers have one, the
    // less often the model writes such a time into its own answers.
    const isReply = row.role === 'assistant' && rows[at - 1]?.role === 'user'
    const stamp = isOld(row) && !isReply ? sentStamp(row.ts) : ''
    const images = withImages.includes(row) ? row.images! : []
    const text = [
      stamp,
      isLongReply(row) && !whole.includes(row) ? `${excerpt(row.content, 0, REPLY_CHARS)} […]` : row.content,
      images.length > 0 ? '' : attachedEarlier(row.images, 'image'),
      offered(row),
      row === withFiles.at(-1) ? `\n\n${documents}` : attachedEarlier(row.files, 'file'),
    ].join('')
    return messageOf(row, text, images)
  })
}

/** The buttons below an answer, in the form in which the model writes them: the user may say "the second one". */
function offered({ suggestions = [] }: BotMessage): string {
  return suggestions.map((chip) => `\n>>> ${chip.replace(OWN_ACTION, '')}`).join('')
}

/** What a click on such a button does is the application's matter. */
const OWN_ACTION = /^\[(?:act|loop)_[^\]]*\] */

const isLongReply = ({ role, content }: BotMessage) => role === 'assistant' && content.length > REPLY_CHARS

function messageOf({ role }: BotMessage, text: string, images: string[]): ChatMessage {
  if (images.length === 0) return { role, content: text }
  const pictures = images.map((url) => ({ type: 'image_url', image_url: { url } }))
  return { role, content: [{ type: 'text', text }, ...pictures] }
}

function attachedEarlier(items: unknown[] | undefined, what: string): string {
  return items?.length ? ` [${counted(items.length, what)} attached earlier]` : ''
}

const PAUSE_MS = 15 * 60 * 1000
const HOUR_MS = 60 * 60 * 1000
const DAY_MS = 24 * HOUR_MS

/**
 * Returns a function that tells whether a row is old, and so gets the time at which it was sent. A row is old if it comes
 * from before a pause, from an earlier hour or from an earlier day. If only its age counted, some rows would become old
 * with each message, and the request would no longer begin like the one before.
 */
function ageTest(rows: readonly BotMessage[]): (row: BotMessage) => boolean {
  const now = Date.now()
  const beforePause = rows.findLast((row, at) => (rows[at + 1]?.ts ?? now) - row.ts >= PAUSE_MS)
  const hour = new Date(now - PAUSE_MS).setMinutes(0, 0, 0)
  const youngest = Math.max(hour, atLocal(dayOf(now)))
  return ({ ts }) => ts < youngest || ts <= (beforePause?.ts ?? 0)
}

/** Returns, for example, "[sent yesterday, Dec 26, 18:05] ". */
function sentStamp(ts: number): string {
  const days = Math.round((atLocal(dayOf(Date.now())) - atLocal(dayOf(ts))) / DAY_MS)
  const when = ['earlier today', 'yesterday'][days] ?? `${days}d ago`
  return `[sent ${when}, ${shortDate(ts)}, ${timeOfDay(new Date(ts))}] `
}
