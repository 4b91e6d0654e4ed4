// Tells the user something that they have not asked for.

import { conversation } from '../chat/conversation.ts'
import type { OutboxMessage } from '../chat/outbox-plan.ts'
import { assistantRow, postBelow } from '../chat/post-row.ts'
import { recordMentioned, showResultBanner } from '../turns/result-banner.ts'
import { isUserInChat } from '../windows/main-window.ts'

/**
 * Adds the message to the chat and, unless the user is looking there, shows it on a banner. What it mentions isn't
 * brought up again too soon. Does nothing if the message, which has waited `since` then, is already in the chat.
 */
export async function postUnasked(message: OutboxMessage, since: number): Promise<void> {
  const { marker, text, chips, quotesOthers, quotesMail } = message
  const { rows } = await conversation()
  if (rows.some(({ role, content, ts }) => role === 'assistant' && content === text && ts >= since)) return
  const words = assistantRow({ content: text, suggestions: chips, quotesOthers, quotesMail })
  await postBelow(marker, { ...words, answers: null })
  if (isUserInChat()) void recordMentioned(text)
  else showResultBanner(marker || 'Ombrel', text)
}
