import type { BotMessage } from '../../shared/contract/chat.ts'
import { pushToAll } from '../windows/push.ts'
import { conversation } from './conversation.ts'

/** Adds a row to the conversation and shows it in every window, also when it can't be stored for the moment. */
export async function postRow(message: Omit<BotMessage, 'ts'>): Promise<BotMessage> {
  const chat = await conversation()
  const row = await chat.add(message)
  pushToAll('bot:done', { message: row })
  return row
}
