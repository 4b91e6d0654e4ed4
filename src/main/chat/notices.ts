// What is said in the chat outside the assistant's turns. A notice never waits for a turn, and may stand between the rows
// of one.

import { askedElsewhere, readAskedElsewhere } from '../../shared/chat/asked-elsewhere.ts'
import type { BotMessage } from '../../shared/contract/chat.ts'
import { clip } from '../../shared/text.ts'
import { takeChips } from './chips.ts'
import { type AssistantWords, assistantRow, postRow } from './post-row.ts'

const PLACE_CHARS = 120

/** A line of the application itself, such as the title of a reminder. Nothing is posted for an empty one. */
export async function postSystemNotice(words: string): Promise<void> {
  const content = words.trim()
  if (content) await postRow({ role: 'system', content })
}

/** What Ombrel says in the assistant's name, with the chips in its last lines. Answers the row, or null for no words. */
export async function postAssistantNotice(
  words: string,
  marks: Pick<AssistantWords, 'quotesOthers'>,
): Promise<BotMessage | null> {
  const content = words.trim()
  if (!content) return null
  const { text, chips } = takeChips(content, { isOurs: true })
  return postRow({
    ...assistantRow({ content: text || content, suggestions: chips, ...marks }),
    answers: null,
  })
}

/** Whether a question was asked and answered on another screen. */
export function wasAskedElsewhere({ content }: BotMessage): boolean {
  return readAskedElsewhere(content) !== null
}

/** Keeps a question that was asked elsewhere, with its answer, so that the assistant knows of it too. */
export async function logExchange(place: string, question: string, answer: string): Promise<void> {
  const [asked, answered] = [question.trim(), answer.trim()]
  if (!asked || !answered) return
  // Both at once, so that no other row comes between them.
  await Promise.all([
    // The place has the title of a meeting, which anybody may have chosen.
    postRow({
      role: 'user',
      content: askedElsewhere(clip(place.trim(), PLACE_CHARS), asked),
      quotesOthers: true,
    }),
    // It was found in what was said in a meeting, say.
    postRow(assistantRow({ content: answered, quotesOthers: true })),
  ])
}
