import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { pushToAll } from '../windows/push.ts'
import { conversation, type NewMessage } from './conversation.ts'

/** Adds a row to the conversation and shows it in every window, even when it can't be stored for the moment. */
export async function postRow(message: NewMessage): Promise<BotMessage> {
  const chat = await conversation()
  const row = await chat.add(message)
  pushToAll('bot:done', { message: row })
  return row
}

/** Adds a row below a heading, such as the title of a task. Both are added at once, so that no other row comes between them. */
export async function postBelow(heading: string, message: NewMessage): Promise<BotMessage> {
  const [, row] = await Promise.all([
    heading && postRow({ role: 'system', content: heading }),
    postRow(message),
  ])
  return row
}

export type AssistantWords = Pick<
  BotMessage,
  | 'content'
  | 'suggestions'
  | 'sources'
  | 'asksGoAhead'
  | 'quotesMail'
  | 'mayRetell'
  | 'afterMinutes'
  | 'meetingId'
  | 'awaitsSummary'
> & {
  /** The agent that did the work, if it speaks in place of the assistant. */
  by?: BotMessage['backend']
  /** Whether other people's words may be in it. */
  quotesOthers: boolean
}

/** A row in which the assistant speaks, or an agent. */
export function assistantRow({
  content,
  suggestions,
  sources,
  asksGoAhead,
  quotesOthers,
  quotesMail,
  mayRetell,
  afterMinutes,
  meetingId,
  awaitsSummary,
  by = 'deepseek',
}: AssistantWords): NewMessage {
  return {
    role: 'assistant',
    content,
    backend: by,
    ...(suggestions?.length && { suggestions }),
    ...(sources?.length && { sources }),
    ...(asksGoAhead && { asksGoAhead }),
    quotesOthers,
    ...(quotesMail && { quotesMail }),
    ...(mayRetell && { mayRetell }),
    ...(afterMinutes && { afterMinutes }),
    ...(meetingId && { meetingId }),
    ...(awaitsSummary && { awaitsSummary }),
  }
}
