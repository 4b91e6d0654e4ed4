// What is said in the chat outside the assistant's turns. A notice never waits for a turn, and may stand between the rows
// of one.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { pushToAll } from '../windows/push.ts'
import { takeChips } from './chips.ts'
import { conversation } from './conversation.ts'

/** A line of the application itself, such as the title of a reminder. Nothing is posted for an empty one. */
export async function postSystemNotice(words: string): Promise<void> {
  const content = words.trim()
  if (content) await post({ role: 'system', content })
}

/** What Ombrel says in the assistant's name, with the chips in its last lines. Answers the row, or null for no words. */
export async function postAssistantNotice(words: string): Promise<BotMessage | null> {
  const content = words.trim()
  if (!content) return null
  const { text, chips } = takeChips(content, { isOurs: true })
  return post({
    role: 'assistant',
    content: text || content,
    backend: 'deepseek',
    ...(chips.length > 0 && { suggestions: chips }),
  })
}

async function post(message: Omit<BotMessage, 'ts'>): Promise<BotMessage> {
  const row = await (await conversation()).add(message)
  pushToAll('bot:done', { message: row })
  return row
}
