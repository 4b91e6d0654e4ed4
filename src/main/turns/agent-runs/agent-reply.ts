import type { AgentId } from '../../../shared/agent-profiles.ts'
import { MOST_CHIPS } from '../../../shared/chat/chips.ts'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { splitReply } from '../../assistant/reply/reply-blocks.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { notify } from '../../foundation/system/notify.ts'
import { isUserInChat, sendToMainWindow } from '../../windows/main-window.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { bannerText } from '../result-banner.ts'

interface Posted {
  /** The timestamp of the message that is answered; null if the assistant took up the task by itself. */
  answers: number | null
  /** Who speaks: the agent that did the work, or the assistant for several agents. */
  by: AgentId | 'deepseek'
  /** Chips that come before those of the reply. */
  offers?: string[]
}

const NOTHING = '(the agent finished without any output)'

/** Adds what agents have brought to the chat, and tells a user who is elsewhere that it is there. */
export async function postAgentReply(
  turn: AgentTurn,
  reply: string,
  { answers, by, offers = [] }: Posted,
): Promise<BotMessage> {
  // Agents read web pages and files of others. So nothing is remembered from what they say, and later turns know that
  // these may not be the assistant's own words.
  const { text, chips } = splitReply(reply)
  const suggestions = [...offers, ...chips].slice(0, MOST_CHIPS)
  const row = await postRow({
    ...assistantRow({ content: text || NOTHING, suggestions, quotesOthers: true, by }),
    answers,
  })
  notifyWhoIsElsewhere(turn, row.content)
  return row
}

/** Agents take long, so the user may have gone elsewhere before something came of it. */
export function notifyWhoIsElsewhere({ say }: AgentTurn, outcome: string): void {
  if (isUserInChat()) return
  const title = say({ en: 'Ombrel — task finished', zh: 'Ombrel — 分析完成' })
  notify(title, bannerText(outcome), () => sendToMainWindow('open-chat'))
}
