// Puts together all messages that the model gets for a turn. What rarely changes comes first, since the server caches the
// beginning of a request: the instructions, then the chat, then what belongs to this turn only.

import type { ChatMessage } from '../../../shared/contract/assist.ts'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { hasAnyAgent } from '../../agents/find-agents.ts'
import { shortenOldBriefs, windowHistory } from '../conversation/history-window.ts'
import { isWrittenByUser, langLine } from '../conversation/reply-language.ts'
import { askedTogether, newestWith } from '../conversation/still-attached.ts'
import { getAssistantSettings } from '../persona/assistant-settings.ts'
import { familiarity } from '../persona/familiarity.ts'
import { personaText } from '../persona/persona.ts'
import type { Turn } from '../turn.ts'
import { attachedDocuments } from './attached-documents.ts'
import { doneSoFar } from './context/done-so-far.ts'
import { contextMessage, gatherContext } from './context/turn-context.ts'
import { instructions } from './instructions.ts'
import { learnFromMessage } from './learn-from-message.ts'
import { windowMessages } from './window-messages.ts'

interface Wanted {
  /** Other facts that the model has to know, such as the results of approved actions. */
  notes: readonly string[]
  /** The instruction of a scheduled task. The row that asks for it contains more than that. */
  task?: string
}

/** Returns the messages for the model, which then answers the last of these rows. */
export async function composePrompt(
  rows: readonly BotMessage[],
  turn: Turn,
  { notes, task }: Wanted,
): Promise<ChatMessage[]> {
  const isMessage = turn.occasion === 'message'
  // A scheduled task has nothing to do with the messages that happen to stand before it.
  const chat = isMessage ? rows : []
  for (const row of askedTogether(chat)) learnFromMessage(row, rows)
  const [parts, documents] = await Promise.all([
    gatherContext(rows, turn, task),
    attachedDocuments([...turn.files, ...turn.earlierFiles]),
  ])
  const attached = {
    withImages: newestWith('images', chat),
    withFiles: newestWith('files', chat),
    documents,
  }
  const persona = personaText(getAssistantSettings(), familiarity())
  const seen = windowHistory(shortenOldBriefs(rows))
  const asked = seen.filter(isWrittenByUser).map(({ content }) => content)
  return [
    { role: 'system', content: instructions(persona, { remembers: isMessage, hasAgents: hasAnyAgent() }) },
    ...windowMessages(seen, attached),
    contextMessage(...parts, isMessage ? doneSoFar(seen) : '', ...notes, langLine(turn.language, asked)),
  ]
}
