// How much of the chat the model sees, and what becomes of older rows there. The window begins at the same row for several
// turns, so that a request begins like the one before.

import type { BotMessage } from '../../../shared/contract/chat.ts'

/** So many messages of the user are in view. */
const USER_MESSAGES = 10
/** The window may begin so many rows earlier, to begin where it did before. */
const REACH = 16

/** The rows that the model sees; what is older has to be searched for. */
export function windowHistory(rows: readonly BotMessage[]): BotMessage[] {
  const said = rows.filter(({ role, run, content }) => role !== 'system' && !(run && !content.trim()))
  const fromUser = said.flatMap(({ role }, at) => (role === 'user' ? at : []))
  const lastLeftOut = fromUser.at(-USER_MESSAGES - 1)
  if (lastLeftOut === undefined) return said

  const start = lastLeftOut + 1
  const earliest = Math.max(start - REACH + 1, 1)
  const anchor = said.slice(earliest, start + 1).findLastIndex(isAnchor)
  return said.slice(anchor < 0 ? start : earliest + anchor)
}

/** Every eighth row or so, whatever stands around it. */
function isAnchor({ ts }: BotMessage): boolean {
  return Math.floor(ts / 1000) % 8 === 0
}
