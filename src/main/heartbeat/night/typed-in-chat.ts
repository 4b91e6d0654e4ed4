// Finds what the user has told in the chat, for the curator of the memories. The assistant may only have said "Got it" to a correction.

import { inOneLine } from '../../../shared/text.ts'
import { rememberFromReply } from '../../assistant/reply/remember-reply.ts'
import { ownWords, quoteAbout, statementsIn } from '../../assistant/trust/own-words.ts'
import { conversation } from '../../chat/conversation.ts'
import { sensitiveQuery } from '../../memory/private-topics.ts'
import type { Wish } from './garden-reply.ts'

interface Typed {
  text: string
  at: number
}

/** Returns what the user has typed themselves since this moment, the oldest first, without questions and private matters. */
export async function typedSince(since: number): Promise<Typed[]> {
  const { rows } = await conversation()
  // The words of a tapped chip are those of the assistant.
  const offered = new Set(rows.flatMap(({ suggestions = [] }) => suggestions))
  const typed = rows
    .filter(({ role, ts }) => role === 'user' && ts >= since)
    .filter(({ content, quotesMail }) => !quotesMail && !offered.has(content))
    .map((row) => ({ text: inOneLine(ownWords([row]).join('')), at: row.ts }))
  return typed.filter(({ text }) => statementsIn(text).length > 0 && !sensitiveQuery(text))
}

/** Remembers what the curator has found in a message, as after its answer by day: in the user's words, whatever the curator says. */
export async function rememberTyped(wish: Wish, { text, at }: Typed): Promise<void> {
  const chat = await conversation()
  // The curator may have worded it in another language.
  const body = quoteAbout(wish.body, statementsIn(text)) || text
  await rememberFromReply([{ ...wish, body }], {
    ...{ typed: text, at, quotesOthers: true, seesOthers: true, quotesMail: false },
    // The user may have cleared the chat while the curator was thinking.
    isStillWanted: () => chat.rows.some(({ ts }) => ts === at),
  })
}
