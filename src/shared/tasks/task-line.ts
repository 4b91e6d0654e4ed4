// In the chat, the result of a scheduled task follows a line with the title of the task.

import type { BotMessage } from '../contract/bot-chat.ts'

const MARK = '⏰ '

export const taskLine = (title: string) => `${MARK}${title}`

type Row = Pick<BotMessage, 'role' | 'content' | 'suggestions' | 'run' | 'answers'>

const isTaskLine = (row?: Row) => row?.role === 'system' && row.content.startsWith(MARK)

/** Whether a row is the line with a task's title, the result below it, or the card of an agent that has carried out a task. */
export function isOfTask(row: Row, above?: Row): boolean {
  return isTaskLine(row) || row.run?.scheduleId !== undefined || taskOf(row, above) !== null
}

/** Whether Ombrel has said a row by itself: it is of a task, or for example the summary of a meeting that has ended. */
export function isUnasked(row: Row, above?: Row): boolean {
  return row.answers === null || isOfTask(row, above)
}

/** The title of the task whose result a row is; null if the row is anything else. */
export function taskOf({ role }: Pick<Row, 'role'>, above?: Row): string | null {
  return role === 'assistant' && isTaskLine(above) ? above!.content.slice(MARK.length).trim() : null
}
