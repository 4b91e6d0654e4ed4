// Messages that Ombrel adds to the chat outside the assistant's turns. A notice never waits for a turn to end, so it may
// stand between a question and its answer.

import { askedElsewhere, readAskedElsewhere } from '../../shared/chat/asked-elsewhere.ts'
import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { clip } from '../../shared/text.ts'
import { takeChips } from './chips.ts'
import { type AssistantWords, assistantRow, postRow } from './post-row.ts'

const PLACE_CHARS = 120

/** Adds a line of the application itself, such as the title of a reminder. Does nothing for an empty one. */
export async function postSystemNotice(words: string): Promise<void> {
  const content = words.trim()
  if (content) await postRow({ role: 'system', content })
}

/**
 * Adds a message in the assistant's name, which may end with lines of chips. Returns its row, or null for an empty text. `answers` is
 * the time stamp of the user's message that this one answers, if any.
 */
export async function postAssistantNotice(
  words: string,
  {
    answers = null,
    ...marks
  }: Pick<AssistantWords, 'quotesOthers' | 'quotesMail' | 'meetingId' | 'awaitsSummary'> &
    Pick<BotMessage, 'answers'>,
): Promise<BotMessage | null> {
  const content = words.trim()
  if (!content) return null
  const { text, chips } = takeChips(content, { isOurs: true })
  return postRow({ ...assistantRow({ content: text || content, suggestions: chips, ...marks }), answers })
}

/** Whether the row is a question that was asked on another screen and answered there. */
export function wasAskedElsewhere({ content }: BotMessage): boolean {
  return readAskedElsewhere(content) !== null
}

/** Adds a question that was asked on another screen, with its answer, so that the assistant knows of both. */
export async function logExchange(place: string, question: string, answer: string): Promise<void> {
  const [asked, answered] = [question.trim(), answer.trim()]
  if (!asked || !answered) return
  // Both rows are added at the same time, so that no other row comes between them.
  await Promise.all([
    // The place can be the title of a meeting, which somebody else may have written.
    postRow({
      role: 'user',
      content: askedElsewhere(clip(place.trim(), PLACE_CHARS), asked),
      quotesOthers: true,
    }),
    // The answer may repeat what other people said in a meeting.
    postRow(assistantRow({ content: answered, quotesOthers: true })),
  ])
}
