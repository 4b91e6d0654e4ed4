// What others have written reaches further than the turn that reads it: the model sees its earlier answers again, and may do
// only then what a mail has told it. To ask about each to-do for that would be a nuisance, so only what is grave waits.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { windowHistory } from '../prompt/history-window.ts'
import type { Turn } from '../turn.ts'
import { speaksForGood } from './lasting-words.ts'

/** Whether what others have written may stand in the earlier answers that the model sees. */
export function recallsHearsay(rows: readonly BotMessage[]): boolean {
  return windowHistory(rows).some(({ quotesOthers }) => quotesOthers)
}

/** Whether somebody else than the user may have wished for what is done in a turn. */
export function mayBeOthersWish({ isTainted, hasHearsay, recallsHearsay }: Turn): boolean {
  return isTainted || hasHearsay || recallsHearsay
}

/** Whether what others have written may stand in the answer. It may also go on telling what an earlier one wanted done. */
export function quotesOthers({ isTainted, hasHearsay, held }: Turn): boolean {
  // A new summary is held in every turn.
  return isTainted || hasHearsay || [...held.values()].some(({ shows }) => !shows)
}

/** Whether the answer may teach how the user wants things to be, and not only facts. */
export function speaksForUser(turn: Turn): boolean {
  return speaksForGood(turn.userText) || !mayBeOthersWish(turn)
}

const LEFT_OUT = '(This was answered. The answer is left out, as it speaks of what others have written.)'

/** For a task: nobody is there to be asked, so it does not even see such answers. */
export function withoutHearsay(rows: readonly BotMessage[]): BotMessage[] {
  return rows.map((row) => (row.quotesOthers ? { ...row, content: LEFT_OUT } : row))
}
