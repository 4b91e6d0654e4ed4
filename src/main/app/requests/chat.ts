/*
 * Gives a page the conversation and takes its ratings of replies. Pictures are asked for
 * separately by the `ts` of their row, and an unknown one gives an empty list.
 */
import type { ChatRequests } from '../../../shared/contract/chat.ts'
import { number, record } from '../../../shared/untrusted.ts'
import { conversation } from '../../chat/conversation.ts'
import { rateReply } from '../../chat/reply-feedback.ts'
import { listedRow } from '../../chat/stored-rows.ts'
import type { HandlersOf } from './handlers.ts'

export const chatHandlers: HandlersOf<ChatRequests> = {
  'bot:history': async () => (await conversation()).rows.map(listedRow),
  'bot:images': async (ts) => (await conversation()).rows.find((row) => row.ts === ts)?.images ?? [],
  'bot:feedback': (input) => {
    // A rating other than 'up' or 'down' is passed on as null.
    const { ts, feedback } = record(input)
    return rateReply(number(ts), feedback === 'up' || feedback === 'down' ? feedback : null)
  },
}
