// Finds what the user has told in the chat, for the curator of the memories. The assistant may only have said "Got it" to a correction.

import { inOneLine } from '../../../shared/text.ts'
import { terms } from '../../../shared/words/terms.ts'
import { rememberFromReply } from '../../assistant/reply/remember-reply.ts'
import { ownWords, statementsIn } from '../../assistant/trust/own-words.ts'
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
  const typed = rows
    .filter(({ role, ts, quotesMail }) => role === 'user' && ts >= since && !quotesMail)
    .map((row) => ({ text: inOneLine(ownWords([row]).join('')), at: row.ts }))
  return typed.filter(({ text }) => statementsIn(text).length > 0 && !sensitiveQuery(text))
}

/**
 * Remembers what the curator has found there, as after an answer by day: in the user's words, and in place of what they correct. What
 * they haven't typed, or have cleared since, is not remembered.
 */
export async function rememberTyped(wish: Wish, since: number): Promise<void> {
  const sought = new Set(terms([wish.body, ...wish.aliases].join(' ')))
  const sharedWith = ({ text }: Typed) => [...new Set(terms(text))].filter((term) => sought.has(term)).length
  const [nearest] = (await typedSince(since)).toSorted((one, other) => sharedWith(other) - sharedWith(one))
  if (!nearest || sharedWith(nearest) === 0) return
  const marks = { quotesOthers: true, seesOthers: true, quotesMail: false }
  await rememberFromReply([wish], {
    ...marks,
    typed: nearest.text,
    at: nearest.at,
    isStillWanted: () => true,
  })
}
