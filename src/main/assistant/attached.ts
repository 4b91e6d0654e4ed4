// What the user has attached stays before the assistant until something else is attached: "save it to Knowledge", or another
// question about the same document, needs no second copy.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { isOfTask } from '../../shared/task-line.ts'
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
  const newest = rows.findLastIndex((row, at) => inView.has(row) && hasAny(row) && !hasFailed(rows, at))
  return askedTogether(rows.slice(0, newest + 1)).filter(hasAny)
}

/**
 * A picture that no model takes would have every later message fail too. A failure leaves a line of the application, after which
 * a reminder may have rung.
 */
function hasFailed(rows: readonly BotMessage[], at: number): boolean {
  const next = rows.findIndex(
    ({ role }, later) => later > at && role === 'user' && rows[later - 1]!.role !== 'user',
  )
  const end = rows.findLast((row, later) => later < next && !isOfTask(row, rows[later - 1]))
  return end?.role === 'system'
}
