// How the rows of the chat are sent to the model.

import type { ChatMessage } from '../../../shared/contract/assistant.ts'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import { counted } from '../../../shared/counts.ts'
import { shortDate, timeOfDay } from '../../../shared/day-labels.ts'
import { atLocal, dayOf } from '../../../shared/days.ts'
import { excerpt } from '../../../shared/text.ts'

/** What the assistant said earlier is clipped to this; nobody needs the whole of it again. */
const REPLY_CHARS = 1500

/** `documents` is the text of the files that came with the newest row. */
export function windowMessages(rows: readonly BotMessage[], documents: string): ChatMessage[] {
  return rows.map((row, at) => (at === rows.length - 1 ? newestMessage(row, documents) : olderMessage(row)))
}

function newestMessage(row: BotMessage, documents: string): ChatMessage {
  const text = [sentStamp(row.ts) + row.content, documents].filter(Boolean).join('\n\n')
  if (!row.images?.length) return { role: row.role, content: text }
  const images = row.images.map((url) => ({ type: 'image_url', image_url: { url } }))
  return { role: row.role, content: [{ type: 'text', text }, ...images] }
}

function olderMessage({ role, content, ts, images, files }: BotMessage): ChatMessage {
  const isLong = role === 'assistant' && content.length > REPLY_CHARS
  const text = isLong ? `${excerpt(content, 0, REPLY_CHARS)} […]` : content
  const attached = attachedEarlier(images, 'image') + attachedEarlier(files, 'file')
  return { role, content: sentStamp(ts) + text + attached }
}

function attachedEarlier(items: unknown[] | undefined, what: string): string {
  return items?.length ? ` [${counted(items.length, what)} attached earlier]` : ''
}

/** In a conversation that goes on, the order of the rows says enough. */
const STAMPED_AFTER_MS = 15 * 60 * 1000
const DAY_MS = 24 * 60 * 60 * 1000

/** "[sent yesterday, Dec 26, 18:05] "; empty for a row that was only just written. */
function sentStamp(ts: number): string {
  const now = Date.now()
  if (now - ts < STAMPED_AFTER_MS) return ''
  const days = Math.round((atLocal(dayOf(now)) - atLocal(dayOf(ts))) / DAY_MS)
  const when = ['earlier today', 'yesterday'][days] ?? `${days}d ago`
  return `[sent ${when}, ${shortDate(ts)}, ${timeOfDay(new Date(ts))}] `
}
