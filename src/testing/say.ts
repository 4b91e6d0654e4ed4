import { expect, vi } from 'vitest'
import { conversation } from '../main/chat/conversation.ts'
import { sendMessage } from '../main/turns/messages/send-message.ts'
import { runningTurn } from '../main/turns/turn-slot.ts'
import type { BotMessage, BotSendRequest } from '../shared/contract/bot-chat.ts'

/** Sends a message to the assistant, and returns the rows that answer it. */
export async function say(text: string, more: Partial<BotSendRequest> = {}): Promise<BotMessage[]> {
  const { ts } = await sendMessage({ text, ...more })
  await vi.waitFor(() => expect(runningTurn()).toBeNull())
  return (await conversation()).rows.filter((row) => row.ts > ts)
}
