import type { BotMessage, ChatRequests } from '../../../shared/contract/chat.ts'
import { number, record } from '../../../shared/untrusted.ts'
import { conversation } from '../../chat/conversation.ts'
import { rateReply } from '../../chat/reply-feedback.ts'
import { givingWay } from '../../foundation/give-way.ts'
import type { HandlersOf } from './handlers.ts'

export const chatHandlers: HandlersOf<ChatRequests> = {
  'bot:history': history,
  'bot:feedback': (input) => {
    const { ts, feedback } = record(input)
    return rateReply(number(ts), feedback === 'up' || feedback === 'down' ? feedback : null)
  },
}

async function history(): Promise<BotMessage[]> {
  const giveWay = givingWay()
  const rows: BotMessage[] = []
  for (const row of (await conversation()).rows) {
    // The copy has the pictures, and reading them all at once would hold up the core.
    rows.push({ ...row })
    await giveWay()
  }
  return rows
}
