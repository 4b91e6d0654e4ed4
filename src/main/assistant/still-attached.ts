// What the user has attached stays before the assistant until something else is attached: "save it to Knowledge", or another
// question about the same document, needs no second copy.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { windowHistory } from './prompt/history-window.ts'

/**
 * What the user wrote while the assistant was busy gets one answer, so all that came with it belongs to the same turn. What
 * got none before does not.
 */
export function askedTogether(rows: readonly BotMessage[]): readonly BotMessage[] {
  return rows.slice(rows.findLastIndex(({ role }) => role !== 'user') + 1)
}

/** The messages in view that came with the newest pictures, or files. */
export function newestWith(kind: 'images' | 'files', rows: readonly BotMessage[]): readonly BotMessage[] {
  const inView = new Set(windowHistory(rows))
  const hasAny = (row: BotMessage) => Boolean(row[kind]?.length)
  // A picture that no model takes would have every later message fail too.
  const refused = rows.findLastIndex(({ isRefusal }) => isRefusal)
  const newest = rows.findLastIndex((row, at) => at > refused && inView.has(row) && hasAny(row))
  return askedTogether(rows.slice(0, newest + 1)).filter(hasAny)
}

/** Whether pictures have come in a later message than the newest files: "save it" then means the pictures. */
export function hasNewerPictures(rows: readonly BotMessage[]): boolean {
  const [picture] = newestWith('images', rows)
  const file = newestWith('files', rows).at(-1)
  if (!picture || !file) return false
  return rows.slice(rows.indexOf(file), rows.indexOf(picture)).some(({ role }) => role !== 'user')
}
