// What a scheduled task brings stands in the chat below a line with its title.

import type { BotMessage } from './contract/chat.ts'

const MARK = '⏰ '

export const taskLine = (title: string) => `${MARK}${title}`

/** The title of the task that has brought a row; null when that answers the user, or is no reply at all. */
export function taskOf({ role }: Pick<BotMessage, 'role'>, above?: Pick<BotMessage, 'role' | 'content'>) {
  if (role !== 'assistant' || above?.role !== 'system') return null
  return above.content.startsWith(MARK) ? above.content.slice(MARK.length).trim() : null
}
