// The marks of what is stored or said: whether it may repeat words of other people, or the user's mail.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'

export type Mark = 'quotesOthers' | 'quotesMail'
export type Marks = Required<Pick<BotMessage, Mark>>
/** An answer also says whether it may only retell such words, or those of minutes. */
export type MarksOfAnswer = Marks & Required<Pick<BotMessage, 'mayRetell' | 'afterMinutes'>>

/** The marks of a text that is made of these parts. */
export function marksOfAll(parts: readonly Partial<Marks>[]): Marks {
  return {
    quotesOthers: parts.some(({ quotesOthers }) => quotesOthers),
    quotesMail: parts.some(({ quotesMail }) => quotesMail),
  }
}

/** Reads stored marks. What has none is from an earlier version, and may repeat anything. */
export function storedMarks({ quotesOthers, quotesMail }: Partial<Record<Mark, unknown>>): Marks {
  return { quotesOthers: quotesOthers !== false, quotesMail: quotesMail !== false }
}
