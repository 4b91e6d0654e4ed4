// Has the assistant answer the user's messages and adds the answer to the chat.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { type Answer, answer } from '../assistant/answer.ts'
import { rememberFromReply } from '../assistant/remember-reply.ts'
import { splitReply } from '../assistant/reply-blocks.ts'
import { holdCalls } from '../assistant/trust/held-calls.ts'
import { conversation } from '../chat/conversation.ts'
import { wasAskedElsewhere } from '../chat/notices.ts'
import { assistantRow, postRow } from '../chat/post-row.ts'
import { noticeLanguage } from './notice-language.ts'
import { CANCELLED, turnFailure, wasRefused } from './turn-failure.ts'
import { type SlotTurn, takeTurn } from './turn-slot.ts'

/** Answers the last of these messages. The earlier ones are part of the history that the model sees. */
export function answerMessages(messages: BotMessage[]): void {
  takeTurn(messages.at(-1)!.content, (turn) => answerIn(turn, messages)).catch((error) =>
    console.error('[turns] a message got no answer:', errMsg(error)),
  )
}

async function answerIn(turn: SlotTurn, messages: BotMessage[]): Promise<void> {
  const asked = messages.at(-1)!
  const chat = await conversation()
  // A message gets no answer once the user has cleared the chat.
  const isWanted = () => chat.rows.some(({ ts }) => ts === asked.ts)
  if (!isWanted()) return
  const history = historyFor(chat.rows, messages)
  try {
    const reply = await answer(history, { ...turn, occasion: 'message' })
    await postReply(reply, asked, isWanted)
  } catch (error) {
    console.log('[turns] no answer:', errMsg(error))
    const texts = turn.signal.aborted ? CANCELLED : turnFailure(error)
    const content = textIn(await noticeLanguage(history), texts)
    const isRefusal = !turn.signal.aborted && wasRefused(error)
    if (isWanted()) await postRow({ role: 'system', content, ...(isRefusal && { isRefusal }) })
  }
}

/**
 * The conversation in the order that makes sense to the model. A message that was written while the assistant was still
 * answering another one is moved behind that answer. A question that was answered on another screen stays above its
 * answer.
 */
function historyFor(rows: readonly BotMessage[], messages: BotMessage[]): BotMessage[] {
  const stamps = new Set(messages.map(({ ts }) => ts))
  const newest = rows.findLastIndex(({ ts }) => stamps.has(ts))
  // Messages that the user has written since then get their own turn and are left out.
  const isEarlier = (row: BotMessage, at: number) =>
    row.role !== 'user' || at < newest || wasAskedElsewhere(row)
  const earlier = rows.filter((row, at) => !stamps.has(row.ts) && isEarlier(row, at))
  return [...earlier, ...messages]
}

async function postReply(reply: Answer, asked: BotMessage, isStillWanted: () => boolean): Promise<void> {
  const { content, sources, held, quotesOthers, teaches } = reply
  const { text, chips, memories } = splitReply(content)
  const asksGoAhead = held.length > 0
  const words = assistantRow({ content: text, suggestions: chips, sources, asksGoAhead, quotesOthers })
  const row = await postRow({ ...words, answers: asked.ts })
  holdCalls(held, row)
  void rememberFromReply(memories, { teaches, asked: asked.content, isStillWanted })
}
