// Other people's words may mislead the model into doing what the user doesn't want. This module records whether the model
// has seen such words in a turn. How closely it has seen them decides which changes need the user's go-ahead: asking for
// each to-do because of an old mail would be a nuisance.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { windowHistory } from '../conversation/history-window.ts'
import type { Turn } from '../turn.ts'
import { holdsPasted } from './own-words.ts'

/** Records that the model sees other people's words in this turn. The mark is never lowered again. */
export function markOthersWords(turn: Turn, nearness: Turn['othersWords']): void {
  if (NEARNESS.indexOf(nearness) > NEARNESS.indexOf(turn.othersWords)) turn.othersWords = nearness
  if (turn.copyOf) markOthersWords(turn.copyOf, nearness)
}

/** Records that a tool server has told the model about itself. */
export function markServer(turn: Turn, server: string): void {
  turn.serversHeard.add(server)
  if (turn.copyOf) markServer(turn.copyOf, server)
}

/** Keeps what a tool server or a skill has said: to tell it that again gives nothing away. */
export function recordWords({ serverWords }: Turn, id: string, words: string): void {
  serverWords.set(id, `${serverWords.get(id) ?? ''}\n${words}`)
}

/**
 * How closely the model has seen words that could mislead it into a call. `server` is the tool server that the call
 * goes to: what that one says about itself can mislead the model only to the server itself.
 */
export function nearnessOf({ othersWords, serversHeard }: Turn, server?: string): Turn['othersWords'] {
  return [...serversHeard].some((heard) => heard !== server) ? 'read' : othersWords
}

/** Records that the model reads the user's mail in this turn. */
export function markMail(turn: Turn): void {
  turn.seesMail = true
  if (turn.copyOf) markMail(turn.copyOf)
}

/** Records that the model reads what Ombrel has stored, such as a to-do: with each thing, its marks are stored too. */
export function markStored(
  turn: Turn,
  things: readonly Pick<BotMessage, 'quotesOthers' | 'quotesMail'>[],
): void {
  if (things.some(({ quotesOthers }) => quotesOthers)) markOthersWords(turn, 'atHand')
  if (things.some(({ quotesMail }) => quotesMail)) markMail(turn)
}

/** From the least to the most dangerous. */
const NEARNESS: Turn['othersWords'][] = ['none', 'recalled', 'atHand', 'read']

/**
 * Marks each line of a text as quoted, so that the model can't mistake any part of it for words of the user or of Ombrel.
 */
export function quoteOthers(text: string): string {
  return text
    .split(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/)
    .map((line) => `> ${line}`)
    .join('\n')
}

/**
 * Whether a row may contain other people's words. Answers from earlier versions have no mark and count as quoting others.
 */
export function mayQuoteOthers(row: BotMessage): boolean {
  const { role, quotesOthers } = row
  return role === 'user' ? quotesOthers === true || holdsPasted(row) : (quotesOthers ?? role === 'assistant')
}

/** Whether the messages that the model sees may contain other people's words. */
export function recallsOthers(rows: readonly BotMessage[]): boolean {
  return windowHistory(rows).some(mayQuoteOthers)
}

/**
 * Whether the answer of a turn, and everything that it stores, may contain other people's words. An answer may repeat an
 * earlier one, so one marked answer in view also marks the next.
 */
export function quotesOthers(turn: Turn): boolean {
  return nearnessOf(turn) !== 'none'
}

/**
 * What may be remembered from an answer. "wishes" are instructions and preferences, which influence everything that the
 * assistant does later. With "facts", a wish is only remembered if the user has said it word for word.
 */
export type Teaches = 'nothing' | 'facts' | 'wishes'

export function teaches(turn: Turn): Teaches {
  const nearness = nearnessOf(turn)
  // A memory appears in later turns without its source, so nothing may be learned from what others wrote.
  if (nearness === 'read') return 'nothing'
  return nearness === 'none' ? 'wishes' : 'facts'
}

const LEFT_OUT = '(This is left out, as it speaks of what others have written.)'

/**
 * Replaces rows that may contain other people's words, except for the last one, which is the scheduled task itself. While
 * a task runs, nobody is there to give a go-ahead, so the model doesn't see such words at all.
 */
export function withoutOthersWords(rows: readonly BotMessage[]): BotMessage[] {
  const isOthers = (row: BotMessage) => mayQuoteOthers(row) || row.quotesMail === true
  return rows.map((row) => (row !== rows.at(-1) && isOthers(row) ? { ...row, content: LEFT_OUT } : row))
}
