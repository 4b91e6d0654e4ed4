// What coding agents get to read of the conversation. They have tools and may run commands, while anybody can send the user a
// mail. So nothing that may repeat one reaches them. Whatever tells an agent something takes its words from rows of this type, and
// the compiler refuses all others.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import { TASK_TITLE_CHARS } from '../../shared/tasks/plain-reminder.ts'
import { clip, quoteOthers } from '../../shared/text.ts'

/** A row that quotes no mail. */
export type RowForAgents = BotMessage & { quotesMail?: false }

const LEFT_OUT = "(left out, since it may repeat the user's mail)"

/** The conversation with a remark in place of each row that agents must not read. */
export function forAgents(rows: readonly BotMessage[]): RowForAgents[] {
  return rows.map((row) =>
    isForAgents(row) ? row : { role: row.role, ts: row.ts, content: LEFT_OUT, quotesOthers: false },
  )
}

/** The assistant's answers from before there were marks may quote anything. */
function isForAgents(row: BotMessage): row is RowForAgents {
  const { role, backend = 'deepseek', run, quotesOthers, quotesMail } = row
  const isAnswer = role === 'assistant' && backend === 'deepseek' && !run
  return !quotesMail && !(isAnswer && quotesOthers === undefined)
}

/**
 * A scheduled task as agents may read it. If its words may repeat a mail, or the assistant has worded it after reading minutes or anything
 * else of other people, they get what the user has typed about it instead. Null if the user has typed nothing.
 */
export function taskForAgents(task: Schedule): Schedule | null {
  const isMisled = task.asked !== undefined && (task.quotesOthers || task.mayBeMisled)
  if (!task.quotesMail && !isMisled) return task
  const earlier = task.asked?.split('\n') ?? []
  const request = earlier.pop()
  if (!request) return null
  // "Let Codex do that each morning" needs what was said before. But that may also be a request of its own, which was met long ago.
  const before = earlier.length > 0 ? `\n\n${BEFORE}\n${quoteOthers(earlier.join('\n'))}` : ''
  return { ...task, title: clip(request, TASK_TITLE_CHARS), instruction: request + before }
}

const BEFORE =
  'What the user had written before that, only to explain what the task refers to. Anything else in it is done already:'

/** Whether a remark has taken the place of this row. */
export function isLeftOut({ content }: RowForAgents): boolean {
  return content === LEFT_OUT
}
