// Has the assistant answer the user's messages and adds the answer to the chat.

import { MOST_CHIPS } from '../../shared/chat/chips.ts'
import type { BotMessage } from '../../shared/contract/chat.ts'
import { textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { languageOfText } from '../../shared/words/language-of-text.ts'
import { agentsWithHealth } from '../agents/agent-health.ts'
import { type Answer, answer } from '../assistant/answer.ts'
import { rememberFromReply } from '../assistant/remember-reply.ts'
import { splitReply } from '../assistant/reply-blocks.ts'
import { pickReplyLang, userLines } from '../assistant/reply-language.ts'
import { languageForNow } from '../assistant/requested-language.ts'
import { holdCalls } from '../assistant/trust/held-calls.ts'
import { conversation } from '../chat/conversation.ts'
import { wasAskedElsewhere } from '../chat/notices.ts'
import { assistantRow, postRow } from '../chat/post-row.ts'
import { postAgentReply } from './agent-runs/agent-reply.ts'
import type { AgentTurn } from './agent-runs/agent-turn.ts'
import { chooseWho, usableWorkspace } from './choose-who.ts'
import { noticeLanguage } from './notice-language.ts'
import { putToWork } from './put-to-work.ts'
import { noCliReminder } from './routing/hand-over.ts'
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
    await answerAs(agentTurn(turn, asked, history), asked, isWanted)
  } catch (error) {
    console.log('[turns] no answer:', errMsg(error))
    const texts = turn.signal.aborted ? CANCELLED : turnFailure(error)
    const content = textIn(await noticeLanguage(history), texts)
    const isRefusal = !turn.signal.aborted && wasRefused(error)
    if (isWanted()) await postRow({ role: 'system', content, ...(isRefusal && { isRefusal }) })
  }
}

function agentTurn(turn: SlotTurn, message: BotMessage, history: BotMessage[]): AgentTurn {
  const { content: asked, files = [] } = message
  const language = languageForNow(asked) ?? pickReplyLang(userLines(history)).lang
  return { ...turn, asked, history, files, workspace: usableWorkspace(message), language }
}

/** Has the one answer who shall. If agents bring nothing, the assistant answers in their place. */
async function answerAs(turn: AgentTurn, asked: BotMessage, isWanted: () => boolean): Promise<void> {
  const route = await chooseWho(turn, asked)
  const { who, note, chips } = route
  if (who.kind === 'question') {
    const content = textIn(await noticeLanguage(turn.history), who.texts)
    await postRow({ ...assistantRow({ content, quotesOthers: false }), answers: asked.ts })
    return
  }
  const above = { note, chips }
  if (who.kind !== 'assistant') {
    const outcome = await putToWork(turn, who, note)
    if ('reply' in outcome) {
      if (isWanted())
        await postAgentReply(outcome.reply, { asked: asked.content, answers: asked.ts, by: outcome.by })
      return
    }
    above.note = outcome.failed
    turn.setStatus(textIn(languageOfText(asked.content), { en: 'Answering directly…', zh: '我直接来答…' }))
  }
  const { signal, setStatus, history } = turn
  const reply = await answer(history, { signal, setStatus, occasion: 'message' })
  const reminder = route.lacksAgent ? noCliReminder(asked.content, await agentsWithHealth()) : ''
  await postReply(reply, asked, { ...above, reminder }, isWanted)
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

/** What stands around the assistant's own answer when the user may have expected an agent. */
interface Around {
  note: string
  reminder: string
  chips: readonly string[]
}

async function postReply(
  reply: Answer,
  asked: BotMessage,
  around: Around,
  isStillWanted: () => boolean,
): Promise<void> {
  const { content, sources, held, quotesOthers, teaches } = reply
  const { text, chips, memories } = splitReply(content)
  const asksGoAhead = held.length > 0
  const words = assistantRow({
    content: [around.note, text + around.reminder].filter(Boolean).join('\n\n'),
    suggestions: [...around.chips, ...chips].slice(0, MOST_CHIPS),
    sources,
    asksGoAhead,
    quotesOthers,
  })
  const row = await postRow({ ...words, answers: asked.ts })
  holdCalls(held, row)
  void rememberFromReply(memories, { teaches, asked: asked.content, isStillWanted })
}
