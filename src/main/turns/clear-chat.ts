import { conversation } from '../chat/conversation.ts'
import { dropTurns } from './turn-slot.ts'

/** Empties the conversation, and ends what was still to come of it. */
export async function clearChat(): Promise<void> {
  const chat = await conversation()
  chat.empty()
  dropTurns()
  await chat.store()
}
