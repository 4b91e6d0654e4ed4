import type { BotMessage, ChatSource } from '../../shared/contract/chat.ts'
import type { ReplyLang } from './reply-language.ts'
import type { Occasion, ToolCall } from './turn.ts'

interface Answering {
  occasion: Occasion
  signal: AbortSignal
  /** What the assistant is doing, for the user to read; empty when it thinks again. */
  onStatus(line: string): void
  /** Only where it is not that of the conversation. */
  language?: ReplyLang
}

export interface Answer {
  /** With its chips and memories, which `takeReplyApart` takes off. */
  content: string
  /** The knowledge pages that were found for it. */
  sources: ChatSource[]
  /** Calls that wait for the user's word on a card. */
  prepared: ToolCall[]
  /** Calls wait for the user to approve them in the next message. */
  holdsCalls: boolean
  /** Words of others have entered the turn. */
  isTainted: boolean
}

/**
 * The assistant's answer to the last of these rows, which for a task is not in the conversation.
 * @awaited Until the tools, the gate and the prompt are there, nobody can answer.
 */
export async function answer(_rows: readonly BotMessage[], _answering: Answering): Promise<Answer> {
  throw new Error('The assistant can not answer yet.')
}
