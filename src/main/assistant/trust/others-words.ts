// What others have written may ask the assistant for what the user doesn't want. How near it has come to a turn decides how
// much of what the turn would change waits for the user: to ask about each to-do because of an old mail would be a nuisance.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { windowHistory } from '../prompt/history-window.ts'
import type { Turn } from '../turn.ts'
import { holdsPasted } from './own-words.ts'

/** Words of others have come into the turn, and stay there. */
export function markOthersWords(turn: Turn, nearness: Turn['othersWords']): void {
  if (NEARNESS.indexOf(nearness) > NEARNESS.indexOf(turn.othersWords)) turn.othersWords = nearness
}

const NEARNESS: Turn['othersWords'][] = ['none', 'recalled', 'atHand', 'read']

/**
 * What others have written, each line marked as quoted: whatever stands in it, a model can't take it for the user's words or
 * for those of the application around it.
 */
export function quoteOthers(text: string): string {
  return text
    .split(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/)
    .map((line) => `> ${line}`)
    .join('\n')
}

/** Earlier versions noted it only of what they had just read. */
export function mayQuoteOthers({ role, quotesOthers, content }: BotMessage): boolean {
  return role === 'user'
    ? quotesOthers === true || holdsPasted(content)
    : (quotesOthers ?? role === 'assistant')
}

/** Whether they may stand in the earlier answers that the model sees again. */
export function recallsOthers(rows: readonly BotMessage[]): boolean {
  return windowHistory(rows).some(mayQuoteOthers)
}

/**
 * Whether they may stand in what comes of the turn: its answer, and all that is stored for the user. An answer may say again
 * what an earlier one said, so the mark is handed on from one to the next.
 */
export function quotesOthers({ othersWords, held }: Turn): boolean {
  // A new summary is held in every turn.
  return othersWords !== 'none' || [...held.values()].some(({ shows }) => !shows)
}

/**
 * What may be remembered of an answer. Wishes steer all that the assistant does from then on: with "facts", only those are
 * learned that the user has asked for word for word.
 */
export type Teaches = 'nothing' | 'facts' | 'wishes'

export function teaches({ othersWords }: Turn): Teaches {
  // It would stand in every later turn, in which nobody knows any more where it came from.
  if (othersWords === 'read') return 'nothing'
  return othersWords === 'none' ? 'wishes' : 'facts'
}

const LEFT_OUT = '(This is left out, as it speaks of what others have written.)'

/** For a task, which is the last of these rows: nobody is there to be asked, so it does not even see such words. */
export function withoutOthersWords(rows: readonly BotMessage[]): BotMessage[] {
  return rows.map((row) => (row !== rows.at(-1) && mayQuoteOthers(row) ? { ...row, content: LEFT_OUT } : row))
}
