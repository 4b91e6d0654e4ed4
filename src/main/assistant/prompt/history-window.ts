// How much of the chat the model sees.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { taskLine, taskOf } from '../../../shared/tasks/task-line.ts'
import { clip, inOneLine } from '../../../shared/text.ts'

/** So many messages of the user are in view. */
const USER_MESSAGES = 10
/** The window may begin so many rows earlier, to begin where it did before. */
const REACH = 16

/**
 * The rows that the model sees; what is older has to be searched for. They begin at the same row for several turns, so that a
 * request begins like the one before.
 */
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

const GIST_CHARS = 160

/**
 * The chat with one line for each brief of an earlier day, which is enough to know that it was given. Its system rows say which
 * replies are briefs; they are left out here.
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
