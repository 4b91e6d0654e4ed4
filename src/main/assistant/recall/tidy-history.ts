import type { BotMessage } from '../../../shared/contract/chat.ts'
import { dayOf } from '../../../shared/days.ts'
import { taskLine, taskOf } from '../../../shared/task-line.ts'
import { clip, inOneLine } from '../../../shared/text.ts'

const GIST_CHARS = 160

/**
 * What of the chat the model reads: a brief of an earlier day is one line, which is enough to know that it was given. `rows`
 * are those of the chat with its system rows, since these say which replies come from a task; they are left out here.
 */
export function tidyWindow(rows: readonly BotMessage[]): BotMessage[] {
  const today = dayOf(Date.now())
  return rows.flatMap((row, at) => {
    if (row.role === 'system') return []
    const task = taskOf(row, rows[at - 1])
    if (task === null || dayOf(row.ts) >= today) return row
    return { ...row, content: `${taskLine(task)}: ${clip(inOneLine(row.content), GIST_CHARS)}` }
  })
}
