// All that the model is sent for a turn. What stays the same comes first: the instructions, then the chat, then what is new.

import type { ChatMessage } from '../../../shared/contract/assistant.ts'
import type { BotMessage } from '../../../shared/contract/chat.ts'
import { getAssistantSettings } from '../assistant-settings.ts'
import { langLine } from '../reply-language.ts'
import { askedTogether, newestWith } from '../still-attached.ts'
import type { Turn } from '../turn.ts'
import { attachedDocuments } from './attached-documents.ts'
import { contextMessage, gatherContext } from './context/turn-context.ts'
import { familiarity } from './familiarity.ts'
import { hearUser } from './hear-user.ts'
import { shortenOldBriefs, windowHistory } from './history-window.ts'
import { instructions } from './instructions.ts'
import { personaText } from './persona.ts'
import { windowMessages } from './window-messages.ts'

interface Wanted {
  /** What else the model has to know now, such as what an approval has set off. */
  notes: readonly string[]
  /** What a task is to do; its row says more than that. */
  task?: string
}

/** The messages for the model that answers the last of these rows. */
export async function composePrompt(
  rows: readonly BotMessage[],
  turn: Turn,
  { notes, task }: Wanted,
): Promise<ChatMessage[]> {
  const isMessage = turn.occasion === 'message'
  // A task has nothing to do with what the user wrote before it.
  const chat = isMessage ? rows : []
  for (const row of askedTogether(chat)) hearUser(row, rows.length)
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
  return [
    { role: 'system', content: instructions(persona, { remembers: isMessage }) },
    ...windowMessages(windowHistory(shortenOldBriefs(rows)), attached),
    contextMessage(...parts, ...notes, langLine(turn.language)),
  ]
}
