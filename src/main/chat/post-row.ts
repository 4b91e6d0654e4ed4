import type { BotMessage } from '../../shared/contract/chat.ts'
import { pushToAll } from '../windows/push.ts'
import { conversation } from './conversation.ts'

/**
 * Adds a row to the conversation and shows it in every window. One that can't be stored shows too, since it stays for the
 * next write, and then this fails.
 */
export async function postRow(message: Omit<BotMessage, 'ts'>): Promise<BotMessage> {
  const chat = await conversation()
  const stored = chat.add(message)
  const row = chat.rows.at(-1)!
  try {
    return await stored
  } finally {
    pushToAll('bot:done', { message: row })
  }
}
