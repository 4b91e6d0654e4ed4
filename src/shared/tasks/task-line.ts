// What a scheduled task brings stands in the chat below a line with its title.

import type { BotMessage } from '../contract/chat.ts'

const MARK = '⏰ '

export const taskLine = (title: string) => `${MARK}${title}`

type Row = Pick<BotMessage, 'role' | 'content' | 'suggestions'>

const isTaskLine = (row?: Row) => row?.role === 'system' && row.content.startsWith(MARK)

/** Whether a row is such a line, or what the task has brought. */
export function isOfTask(row: Row, above?: Row): boolean {
  return isTaskLine(row) || taskOf(row, above) !== null
}

/** The title of the task that has brought a row; null when that answers the user, or is no reply at all. */
export function taskOf({ role }: Pick<Row, 'role'>, above?: Row): string | null {
  return role === 'assistant' && isTaskLine(above) ? above!.content.slice(MARK.length).trim() : null
}
