// How the rows of the chat are sent to the model.

import type { ChatMessage } from '../../../shared/contract/assistant.ts'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import { counted } from '../../../shared/counts.ts'
import { shortDate, timeOfDay } from '../../../shared/day-labels.ts'
import { atLocal, dayOf } from '../../../shared/days.ts'
import { excerpt } from '../../../shared/text.ts'

/** What the assistant said earlier is clipped to this; nobody needs the whole of it again. */
const REPLY_CHARS = 1500

/** The last `asked` rows are answered, so the model sees their pictures; `documents` is the text of their files. */
export function windowMessages(rows: readonly BotMessage[], asked: number, documents: string): ChatMessage[] {
  const isOld = ageTest(rows)
  return rows.map((row, at) => {
    // A reply came when it was asked for. The fewer of them have a stamp, the less the model writes its own.
    const isReply = row.role === 'assistant' && rows[at - 1]?.role === 'user'
    const stamp = isOld(row) && !isReply ? sentStamp(row.ts) : ''
    if (at < rows.length - asked) return olderMessage(row, stamp)
    return newMessage(row, stamp, at === rows.length - 1 ? documents : attachedEarlier(row.files, 'file'))
  })
}

function newMessage(
  { role, content, images = [] }: BotMessage,
  stamp: string,
  documents: string,
): ChatMessage {
  const text = [stamp + content, documents].filter(Boolean).join('\n\n')
  if (images.length === 0) return { role, content: text }
  const pictures = images.map((url) => ({ type: 'image_url', image_url: { url } }))
  return { role, content: [{ type: 'text', text }, ...pictures] }
}

function olderMessage({ role, content, images, files }: BotMessage, stamp: string): ChatMessage {
  const isLong = role === 'assistant' && content.length > REPLY_CHARS
  const text = isLong ? `${excerpt(content, 0, REPLY_CHARS)} […]` : content
  return { role, content: stamp + text + attachedEarlier(images, 'image') + attachedEarlier(files, 'file') }
}

function attachedEarlier(items: unknown[] | undefined, what: string): string {
  return items?.length ? ` [${counted(items.length, what)} attached earlier]` : ''
}

const PAUSE_MS = 15 * 60 * 1000
const HOUR_MS = 60 * 60 * 1000
const DAY_MS = 24 * HOUR_MS

/**
 * Old is what was said before a pause, or in an earlier hour. By their age alone a few rows would become old with each
 * message, and the request would no longer begin like the one before.
 */
function ageTest(rows: readonly BotMessage[]): (row: BotMessage) => boolean {
  const now = Date.now()
  const beforePause = rows.findLast((row, at) => (rows[at + 1]?.ts ?? now) - row.ts >= PAUSE_MS)
  const hour = new Date(now - PAUSE_MS).setMinutes(0, 0, 0)
  return ({ ts }) => ts < hour || ts <= (beforePause?.ts ?? 0)
}

/** "[sent yesterday, Dec 26, 18:05] " */
function sentStamp(ts: number): string {
  const days = Math.round((atLocal(dayOf(Date.now())) - atLocal(dayOf(ts))) / DAY_MS)
  const when = ['earlier today', 'yesterday'][days] ?? `${days}d ago`
  return `[sent ${when}, ${shortDate(ts)}, ${timeOfDay(new Date(ts))}] `
}
