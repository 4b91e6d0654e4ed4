// The turn that answers what the user wrote.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { type Answer, answer } from '../assistant/answer.ts'
import { rememberFromReply } from '../assistant/remember-reply.ts'
import { takeReplyApart } from '../assistant/reply-blocks.ts'
import { holdCalls } from '../assistant/trust/held-calls.ts'
import { conversation } from '../chat/conversation.ts'
import { wasAskedElsewhere } from '../chat/notices.ts'
import { assistantRow, postRow } from '../chat/post-row.ts'
import { noticeLanguage } from './notice-language.ts'
import { CANCELLED, turnFailure, wasRefused } from './turn-failure.ts'
import { type SlotTurn, takeTurn } from './turn-slot.ts'

/** Answers the last of these messages. The others were written before it, and stand in its history. */
export function answerMessages(messages: BotMessage[]): void {
  takeTurn(messages.at(-1)!.content, (turn) => answerIn(turn, messages)).catch((error) =>
    console.error('[turns] a message got no answer:', errMsg(error)),
  )
}

async function answerIn(turn: SlotTurn, messages: BotMessage[]): Promise<void> {
  const asked = messages.at(-1)!
  const chat = await conversation()
  // What a clear has emptied gets no answer any more.
  const isWanted = () => chat.rows.some(({ ts }) => ts === asked.ts)
  if (!isWanted()) return
  const history = historyFor(chat.rows, messages)
  try {
    const reply = await answer(history, { ...turn, occasion: 'message' })
    await bring(reply, asked, isWanted)
  } catch (error) {
    console.log('[turns] no answer:', errMsg(error))
    const texts = turn.signal.aborted ? CANCELLED : turnFailure(error)
    const content = textIn(await noticeLanguage(history), texts)
    const isRefusal = !turn.signal.aborted && wasRefused(error)
    if (isWanted()) await postRow({ role: 'system', content, ...(isRefusal && { isRefusal }) })
  }
}

/**
 * The conversation as it went: what was written while another message was answered comes after that answer. A question that was
 * answered elsewhere meanwhile stays with its answer.
 */
function historyFor(rows: readonly BotMessage[], messages: BotMessage[]): BotMessage[] {
  const stamps = new Set(messages.map(({ ts }) => ts))
  const newest = rows.findLastIndex(({ ts }) => stamps.has(ts))
  // The user may have written more by now, which has a turn of its own.
  const isEarlier = (row: BotMessage, at: number) =>
    row.role !== 'user' || at < newest || wasAskedElsewhere(row)
  const earlier = rows.filter((row, at) => !stamps.has(row.ts) && isEarlier(row, at))
  return [...earlier, ...messages]
}

async function bring(reply: Answer, asked: BotMessage, isStillWanted: () => boolean): Promise<void> {
  const { content, sources, held, quotesOthers, teaches } = reply
  const { text, chips, memories } = takeReplyApart(content)
  const asksGoAhead = held.length > 0
  const words = assistantRow({ content: text, suggestions: chips, sources, asksGoAhead, quotesOthers })
  const row = await postRow({ ...words, answers: asked.ts })
  holdCalls(held, row)
  void rememberFromReply(memories, { teaches, asked: asked.content, isStillWanted })
}
