// Gets the answer to a message from whoever is to give it, and adds it to the chat.

import { MOST_CHIPS } from '../../../shared/chat/chips.ts'
import type { AgentHealth } from '../../../shared/contract/bot-agents.ts'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { agentsWithHealth } from '../../agents/agent-health.ts'
import { mayWorkUnasked } from '../../agents/unasked-work.ts'
import { type Answer, answer } from '../../assistant/answer.ts'
import { holdCalls, takeHeldCalls } from '../../assistant/approvals/held-calls.ts'
import { isSaid } from '../../assistant/conversation/history-window.ts'
import { getAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { rememberFromReply } from '../../assistant/reply/remember-reply.ts'
import { splitReply } from '../../assistant/reply/reply-blocks.ts'
import { ownWords } from '../../assistant/trust/own-words.ts'
import type { HandOff } from '../../assistant/turn.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { asAllowedNow } from '../../workspaces/workspaces.ts'
import { notifyWhoIsElsewhere, postAgentReply } from '../agent-runs/agent-reply.ts'
import { withAttached } from '../agent-runs/attached-for-agents.ts'
import { putToWork } from '../agent-runs/put-to-work.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { isLeftOut } from '../for-agents.ts'
import { chooseWho } from '../routing/choose-who.ts'
import { claimedHandOff, type HandedOn, handedOn, noCliReminder } from '../routing/hand-over.ts'
import type { AgentsWork, Route } from '../routing/route.ts'
import { turnFailure } from '../turn-failure.ts'

interface Asked {
  message: BotMessage
  /** The pictures of all messages that get this answer. */
  pictures: readonly string[]
  /** The conversation, with this message at its end. */
  rows: readonly BotMessage[]
  /** False once the user has cleared the chat. */
  isWanted: () => boolean
}

/** `request` is what the answer has to deal with: the message, with those that have waited with it. */
export async function replyTo(turn: AgentTurn, request: BotMessage, asked: Asked): Promise<void> {
  const route = await chooseWho(turn, request, asked.rows)
  const { who } = route
  // Only the assistant takes a "yes".
  if (who.kind !== 'assistant') takeHeldCalls(asked.rows)
  if (who.kind === 'question') {
    const content = turn.say(who.texts)
    await postRow({ ...assistantRow({ content, quotesOthers: false }), answers: asked.message.ts })
  } else if (who.kind === 'assistant') await replyInHouse(turn, asked, route)
  else {
    const note = [route.note, route.refersBack ? leftOutFor(who, turn) : ''].filter(Boolean).join(' ')
    await replyByAgents(turn, asked, { ...route, who, note })
  }
}

/** If the agents bring nothing, the assistant answers in their place. */
async function replyByAgents(
  turn: AgentTurn,
  asked: Asked,
  {
    who,
    note,
    chips,
    refersBack = false,
  }: Pick<Route, 'note' | 'chips' | 'refersBack'> & { who: AgentsWork },
): Promise<void> {
  const outcome = await withAttached(turn, { pictures: asked.pictures, refersBack }, (files) =>
    putToWork({ ...turn, files, refersBack }, who, note),
  )
  if ('failed' in outcome) {
    const status = { en: 'Answering directly…', zh: '我直接来答…' }
    turn.setStatus(turn.say(status))
    try {
      return await replyInHouse(turn, asked, { note: outcome.failed, chips: [], mayDelegate: null })
    } catch (error) {
      if (!turn.signal.aborted) notifyWhoIsElsewhere(turn, turn.say(turnFailure(error)))
      throw error
    }
  }
  const { reply, by } = outcome
  if (asked.isWanted()) await postAgentReply(turn, reply, { answers: asked.message.ts, by, offers: chips })
}

/** Tells the user if the agents don't get to read what the message may refer to: the last request and its answer. */
function leftOutFor(who: AgentsWork, { history, say }: AgentTurn): string {
  const judgesRun = who.kind === 'agent' && who.judges !== undefined
  const before = history.slice(0, -1).filter(isSaid).slice(-2)
  if (judgesRun || !before.some(isLeftOut)) return ''
  return say({
    en: "What was said before may repeat your mail, so I didn't pass it on: paste it into a message if you want the agent to read it.",
    zh: '前面的内容可能引用了你的邮件，所以我没有转给 agent；要让它看，就把内容粘贴到消息里。',
  })
}

/** The assistant answers, unless its model leaves the work to agents. */
async function replyInHouse(turn: AgentTurn, asked: Asked, route: Omit<Route, 'who'>): Promise<void> {
  const { signal, setStatus } = turn
  const taken: { over?: HandedOn | null } = {}
  const mayHandOff = async (handOff: HandOff) => {
    taken.over = handedOn(handOff, route, factsNow(turn, await agentsWithHealth()))
    return Boolean(taken.over?.who)
  }
  const reply = await answer(asked.rows, {
    ...{ signal, setStatus, occasion: 'message' },
    mayHandOff: route.mayDelegate !== null && mayHandOff,
  })
  // "I'll have Claude do it tomorrow" hands nothing over.
  const claim = route.isForLater || taken.over ? null : claimedHandOff(reply, turn.typed ?? turn.asked)
  if (claim) await mayHandOff(claim)
  const { who, workspace = turn.workspace, note = route.note } = taken.over ?? {}
  if (who) {
    const { refersBack } = reply.handOff ?? {}
    return replyByAgents({ ...turn, workspace }, asked, { who, note, chips: [], refersBack })
  }
  // Other answers don't wait for news of the agents.
  const wantsAgent = route.lacksAgent || reply.lacksAgent
  const agents = wantsAgent ? await agentsWithHealth() : []
  // The user may have cleared the chat while the agents were asked.
  if (!asked.isWanted()) return
  const isNoneReady = agents.every(({ state }) => state !== 'ready') || !mayWorkUnasked()
  const lacksAgent = wantsAgent && isNoneReady && !note
  // An answer that only claims to have handed something over is wrong.
  const words = claim && taken.over ? { ...reply, content: '' } : reply
  await postReply(words, asked, { ...route, note, reminder: lacksAgent ? noCliReminder(turn, agents) : '' })
}

function factsNow({ say, asked: text, typed = text, workspace, files }: AgentTurn, agents: AgentHealth[]) {
  // The user may have changed what agents may do while the model was at work.
  const place = workspace && (asAllowedNow(workspace) ?? workspace)
  return { say, text, typed, agents, workspace: place, settings: getAssistantSettings(), files }
}

/** What stands around the assistant's own answer when the user may have expected an agent. */
interface Around extends Pick<Route, 'note' | 'chips'> {
  reminder: string
}

async function postReply(
  reply: Answer,
  { message, rows, isWanted }: Asked,
  { note, chips: offers, reminder }: Around,
): Promise<void> {
  const { held, card } = reply
  const { text, chips, memories } = splitReply(reply.content)
  const words = assistantRow({
    ...reply,
    content: [note, text + reminder, card?.text].filter(Boolean).join('\n\n'),
    suggestions: card ? [card.chip] : [...offers, ...chips].slice(0, MOST_CHIPS),
    asksGoAhead: held.length > 0,
  })
  const row = await postRow({ ...words, answers: message.ts })
  holdCalls(held, row)
  void rememberFromReply(memories, {
    ...reply.marksOfMemories,
    typed: ownWords(rows).at(-1)!,
    tapped: message.content,
    at: message.ts,
    isStillWanted: isWanted,
  })
}
