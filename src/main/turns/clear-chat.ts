import { conversation } from '../chat/conversation.ts'
import { dropTurns } from './turn-slot.ts'

/** Empties the conversation. Ends the running turn and drops the messages that wait for an answer. */
export async function clearChat(): Promise<void> {
  const chat = await conversation()
  chat.empty()
  dropTurns()
  await chat.store()
}
