// Takes the assistant's turn for the user's messages, and says so when there is no answer.

import { isDeepStrictEqual } from 'node:util'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { clip, errMsg } from '../../../shared/text.ts'
import { isGoAhead } from '../../assistant/conversation/go-ahead.ts'
import { type Speaking, speaking } from '../../assistant/conversation/speaking.ts'
import { conversation, isSinceStart } from '../../chat/conversation.ts'
import { wasAskedElsewhere } from '../../chat/notices.ts'
import { postRow } from '../../chat/post-row.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { forAgents } from '../for-agents.ts'
import { chatLanguage } from '../notice-language.ts'
import { mayBeForAgents, usableWorkspace } from '../routing/choose-who.ts'
import { CANCELLED, turnFailure, wasRefused } from '../turn-failure.ts'
import { answerWhenFree, type SlotTurn, takeTurn } from '../turn-slot.ts'
import { replyTo } from './reply-to-message.ts'

/**
 * Answers these messages together. One that may be for agents gets a turn of its own, since they would otherwise be
 * given what was meant for the assistant, and the other way round. So does a "yes", since it answers what stands above it, one with a
 * different folder from the first, one that may repeat a mail, and each meeting that is handed over.
 */
export function answerMessages(messages: BotMessage[]): void {
  const kindOf = ({ chosen, quotesMail }: BotMessage) => [chosen, quotesMail]
  const [first] = messages
  const differing = messages.findIndex(
    (message, at) =>
      at > 0 &&
      (isGoAhead(first!.content) ||
        isGoAhead(message.content) ||
        mayBeForAgents(first!) ||
        mayBeForAgents(message) ||
        message.handedMeeting ||
        !isDeepStrictEqual(kindOf(message), kindOf(first!))),
  )
  const together = differing < 0 ? messages : messages.slice(0, differing)
  takeTurn(together.at(-1)!.content, (turn) => answerIn(turn, together)).catch((error) =>
    console.error('[turns] a message got no answer:', errMsg(error)),
  )
  const later = messages.slice(together.length)
  if (later.length > 0) answerWhenFree(later, answerMessages)
}

const LONGEST_WAIT_MS = 24 * 60 * 60_000
const GIST_CHARS = 60

/** Answers the messages that were still waiting when Ombrel ended. To be called once after each start. */
export async function answerLeftMessages(): Promise<void> {
  const { rows } = await conversation()
  const left = rows.filter((row) => row.isWaiting && !isSinceStart(row))
  const sentAgain = rows.filter(isSinceStart).map(({ content }) => content)
  const isTooOld = ({ ts }: BotMessage) => Date.now() - ts > LONGEST_WAIT_MS
  const wanted = left.filter((row) => !isTooOld(row) && !sentAgain.includes(row.content))
  await begunWith(left.filter((row) => !wanted.includes(row)))
  for (const row of left.filter(isTooOld)) {
    await postRow({ role: 'system', content: speaking(chatLanguage(rows)).say(tooLate(row)) })
  }
  // All at once: a later one may take back the first.
  if (wanted.length > 0) answerWhenFree(wanted, answerMessages)
}

function tooLate({ content }: BotMessage): Texts {
  const gist = clip(content, GIST_CHARS)
  return {
    en: `I hadn't got to this when the app quit: "${gist}". Send it again if you still want it.`,
    zh: `应用退出时这条还没轮到：「${gist}」。还需要的话再发我一次。`,
  }
}

async function begunWith(messages: readonly BotMessage[]): Promise<void> {
  const chat = await conversation()
  const waited = chat.rows.filter(({ ts, isWaiting }) => isWaiting && messages.some((row) => row.ts === ts))
  for (const row of waited) chat.change(row, { isWaiting: undefined })
  // What the answer does must not be done twice.
  if (waited.length > 0) await chat.store().catch(() => {})
}

async function answerIn(turn: SlotTurn, messages: BotMessage[]): Promise<void> {
  const asked = messages.at(-1)!
  const chat = await conversation()
  // A message gets no answer once the user has cleared the chat.
  const isWanted = () => chat.rows.some(({ ts }) => ts === asked.ts)
  if (!isWanted()) return
  await begunWith(messages)
  const history = historyFor(chat.rows, messages)
  const request = asOne(messages)
  const spoken = { ...turn, ...speaking(chatLanguage(history)) }
  try {
    await replyTo(agentTurn(spoken, request, history), request, {
      message: asked,
      pictures: request.images ?? [],
      rows: history,
      isWanted,
    })
  } catch (error) {
    console.log('[turns] no answer:', errMsg(error))
    const texts = turn.signal.aborted ? CANCELLED : turnFailure(error)
    const isRefusal = !turn.signal.aborted && wasRefused(error)
    if (isWanted())
      await postRow({ role: 'system', content: spoken.say(texts), ...(isRefusal && { isRefusal }) })
  }
}

/** The assistant may hand over all that the messages ask for, and not only the last. */
function asOne(messages: readonly BotMessage[]): BotMessage {
  const last = messages.at(-1)!
  if (messages.length === 1) return last
  return {
    ...last,
    content: messages.map(({ content }) => content).join('\n\n'),
    typed: messages.map(({ content, typed = content }) => typed).join('\n\n'),
    images: messages.flatMap(({ images = [] }) => images),
    files: messages.flatMap(({ files = [] }) => files),
  }
}

function agentTurn(turn: SlotTurn & Speaking, request: BotMessage, history: BotMessage[]): AgentTurn {
  const { content: asked, typed, files = [] } = request
  return { ...turn, asked, typed, history: forAgents(history), files, workspace: usableWorkspace(request) }
}

/**
 * The conversation in the order that makes sense to the model. A message that was written while the assistant was still
 * answering another one is moved below that answer. A question that was answered on another screen stays above its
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
