// The model goes on seeing the pictures and files that the user attached last, so that the user can ask about them again
// or say "save it to Knowledge" without attaching them a second time.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { windowHistory } from './history-window.ts'

/**
 * The newest messages that get one answer together: all that the user has written since the last row that is not theirs.
 * An earlier message whose turn was cancelled is not among them.
 */
export function askedTogether(rows: readonly BotMessage[]): readonly BotMessage[] {
  return rows.slice(rows.findLastIndex(({ role }) => role !== 'user') + 1)
}

/** The messages with the newest pictures (or files), as long as the model still sees them. */
export function newestWith(kind: 'images' | 'files', rows: readonly BotMessage[]): readonly BotMessage[] {
  const inView = new Set(windowHistory(rows))
  const hasAny = (row: BotMessage) => Boolean(row[kind]?.length)
  // A picture that the model has refused is left out: otherwise every later message would fail too.
  const refused = rows.findLastIndex(({ isRefusal }) => isRefusal)
  const newest = rows.findLastIndex((row, at) => at > refused && inView.has(row) && hasAny(row))
  return askedTogether(rows.slice(0, newest + 1)).filter(hasAny)
}

/** Whether the newest pictures came in a later message than the newest files. "Save it" then means the pictures. */
export function hasNewerPictures(rows: readonly BotMessage[]): boolean {
  const [picture] = newestWith('images', rows)
  const file = newestWith('files', rows).at(-1)
  if (!picture || !file) return false
  return rows.slice(rows.indexOf(file), rows.indexOf(picture)).some(({ role }) => role !== 'user')
}
