// Chooses the part of the chat that the model sees.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { taskLine, taskOf } from '../../../shared/tasks/task-line.ts'
import { clip, inOneLine } from '../../../shared/text.ts'

/** The model sees at least this many messages of the user. */
const USER_MESSAGES = 10
/** The window may begin up to this many rows earlier, so that its first row stays the same for several turns. */
const REACH = 16

/** Whether somebody speaks in this row, which is neither a notice of the application nor the mere card of a run. */
export function isSaid({ role, run, content }: BotMessage): boolean {
  return role !== 'system' && !(run && !content.trim())
}

/**
 * The rows that the model sees. It can search for older ones. The first row stays the same for several turns, so that
 * each request begins like the one before and the server can use its cache.
 */
export function windowHistory(rows: readonly BotMessage[]): BotMessage[] {
  const said = rows.filter(isSaid)
  const fromUser = said.flatMap(({ role }, at) => (role === 'user' ? at : []))
  const lastLeftOut = fromUser.at(-USER_MESSAGES - 1)
  if (lastLeftOut === undefined) return said

  const start = lastLeftOut + 1
  const earliest = Math.max(start - REACH + 1, 1)
  const anchor = said.slice(earliest, start + 1).findLastIndex(isAnchor)
  return said.slice(anchor < 0 ? start : earliest + anchor)
}

/**
 * About every eighth row is an anchor, at which the window can begin. That depends on the row's timestamp alone, so the
 * same rows are anchors in every turn.
 */
function isAnchor({ ts }: BotMessage): boolean {
  return Math.floor(ts / 1000) % 8 === 0
}

const GIST_CHARS = 160

/**
 * Shortens the result of each scheduled task of an earlier day, such as a morning brief, to one line. System rows are
 * left out: they are only needed here, to recognise these results.
 */
export function shortenOldBriefs(rows: readonly BotMessage[]): BotMessage[] {
  const today = dayOf(Date.now())
  return rows.flatMap((row, at) => {
    if (row.role === 'system') return []
    const task = taskOf(row, rows[at - 1])
    if (task === null || dayOf(row.ts) >= today) return row
    return { ...row, content: `${taskLine(task)}: ${clip(inOneLine(row.content), GIST_CHARS)}` }
  })
}
