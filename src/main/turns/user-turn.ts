// The turn that answers what the user wrote.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { errMsg, hasCjk } from '../../shared/text.ts'
import { answer } from '../assistant/answer.ts'
import { rememberFromReply } from '../assistant/remember-reply.ts'
import { takeReplyApart } from '../assistant/reply-blocks.ts'
import { noteAskedIn } from '../assistant/trust/held-calls.ts'
import { conversation } from '../chat/conversation.ts'
import { postRow } from '../chat/post-row.ts'
import { CANCELLED, turnFailure } from './turn-failure.ts'
import { type SlotTurn, takeTurn } from './turn-slot.ts'

/** Answers the last of these messages. The others were written before it, and stand in its history. */
export function answerMessages(messages: BotMessage[]): void {
  takeTurn(messages.at(-1)!.content, (turn) => answerIn(turn, messages)).catch((error) =>
    console.error('[turns] a message got no answer:', errMsg(error)),
  )
}

interface Reply {
  row: Omit<BotMessage, 'ts'>
  memories: unknown[]
  holdsCalls: boolean
  speaksForUser: boolean
}

async function answerIn(turn: SlotTurn, messages: BotMessage[]): Promise<void> {
  const asked = messages.at(-1)!
  const chat = await conversation()
  // What a clear has emptied gets no answer any more.
  const isWanted = () => chat.rows.some(({ ts }) => ts === asked.ts)
  if (!isWanted()) return
  const reply = await replyTo(historyFor(chat.rows, messages), turn).catch((error: unknown): Reply => {
    const { en, zh } = turn.signal.aborted ? CANCELLED : turnFailure(error)
    const content = hasCjk(asked.content) ? zh : en
    console.log('[turns] no answer:', errMsg(error))
    return { row: { role: 'system', content }, memories: [], holdsCalls: false, speaksForUser: false }
  })
  if (!isWanted()) return
  const row = await postRow(reply.row)
  if (reply.holdsCalls) noteAskedIn(row)
  void rememberFromReply(reply.memories, { speaksForUser: reply.speaksForUser, isStillWanted: isWanted })
}

/** The conversation as it went: what was written while another message was answered comes after that answer. */
function historyFor(rows: readonly BotMessage[], messages: BotMessage[]): BotMessage[] {
  const stamps = new Set(messages.map(({ ts }) => ts))
  const newest = rows.findLastIndex(({ ts }) => stamps.has(ts))
  // The user may have written more by now, which has a turn of its own.
  const earlier = rows.filter(({ ts, role }, at) => !stamps.has(ts) && (role !== 'user' || at < newest))
  return [...earlier, ...messages]
}

async function replyTo(rows: BotMessage[], { signal, setStatus }: SlotTurn): Promise<Reply> {
  const { content, sources, holdsCalls, isTainted, quotesOthers, speaksForUser } = await answer(rows, {
    occasion: 'message',
    signal,
    onStatus: setStatus,
  })
  const { text, chips, memories } = takeReplyApart(content)
  if (!text) throw new Error('the reply has no words for the user')
  const row: Reply['row'] = {
    role: 'assistant',
    content: text,
    backend: 'deepseek',
    ...(chips.length > 0 && { suggestions: chips }),
    ...(sources.length > 0 && { sources }),
    ...(quotesOthers && { quotesOthers }),
  }
  // What others wrote would stand in every later turn, in which nobody knows any more where it came from.
  return { row, memories: isTainted ? [] : memories, holdsCalls, speaksForUser }
}
