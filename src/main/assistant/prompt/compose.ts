// All that the model is sent for a turn. What stays the same comes first: the instructions, then the chat, then what is new.

import type { ChatMessage } from '../../../shared/contract/assistant.ts'
import type { BotMessage, ChatSource } from '../../../shared/contract/chat.ts'
import { getAssistantSettings } from '../../account/persona.ts'
import { askedTogether } from '../asked-together.ts'
import { tidyWindow } from '../recall/tidy-history.ts'
import { langLine, type ReplyLang } from '../reply-language.ts'
import type { Turn } from '../turn.ts'
import { attachedDocuments } from './attached-documents.ts'
import { familiarity } from './familiarity.ts'
import { hearUser } from './hear-user.ts'
import { windowHistory } from './history-window.ts'
import { instructions } from './instructions.ts'
import { personaText } from './persona.ts'
import { contextMessage, gatherContext } from './turn-context.ts'
import { windowMessages } from './window-messages.ts'

export interface Prompt {
  messages: ChatMessage[]
  /** The knowledge pages that were found for the message. */
  sources: ChatSource[]
}

interface Wanted {
  language: ReplyLang
  /** Whether what Ombrel itself says in this turn is Chinese. */
  isChinese: boolean
  /** What else the model has to know now, such as what an approval has set off. */
  notes: readonly string[]
}

/** The messages for the model that answers the last of these rows. Taints the turn when a page of others is among them. */
export async function composePrompt(
  rows: readonly BotMessage[],
  turn: Turn,
  { language, isChinese, notes }: Wanted,
): Promise<Prompt> {
  const isMessage = turn.occasion === 'message'
  const asked = isMessage ? askedTogether(rows) : []
  for (const { content } of asked) hearUser(content, rows.length)
  const [{ parts, sources }, documents] = await Promise.all([
    gatherContext(rows, turn, isChinese),
    attachedDocuments(turn.files),
  ])
  const persona = personaText(getAssistantSettings(), familiarity())
  return {
    messages: [
      { role: 'system', content: instructions(persona, { remembers: isMessage }) },
      ...windowMessages(windowHistory(tidyWindow(rows)), asked.length, documents),
      contextMessage(...parts, ...notes, langLine(language)),
    ],
    sources,
  }
}
