// How the user gets what a scheduled task has come to.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { Schedule } from '../../../shared/contract/schedules.ts'
import { taskLine } from '../../../shared/tasks/task-line.ts'
import { errMsg } from '../../../shared/text.ts'
import { conversation, type NewMessage } from '../../chat/conversation.ts'
import { type AssistantWords, assistantRow, postRow } from '../../chat/post-row.ts'
import { recordFireDelivered } from '../../tasks/schedules/schedule-retries.ts'
import { notifyScheduled } from './notify.ts'

/**
 * Says it over whatever the user does now, and in the conversation, where it stays. The task is done by then. Answers the
 * row; null when the conversation could not be read.
 */
export async function deliver(
  schedule: Schedule,
  words: AssistantWords,
  title = schedule.title,
): Promise<BotMessage | null> {
  // Before the conversation has it: what stands there after a crash counts as said.
  notifyScheduled(title, words.content)
  // What a task came to begins with its title, or is nothing else.
  const quotesOthers = words.quotesOthers || schedule.quotesOthers === true
  const row = await postResult(title, assistantRow({ ...words, quotesOthers })).catch((error) => {
    console.error(`[schedules] ${schedule.id} is missing in the conversation: ${errMsg(error)}`)
    return null
  })
  recordFireDelivered(schedule.id)
  return row
}

export async function postResult(title: string, result: NewMessage): Promise<BotMessage> {
  // Both at once, so that no row of another task comes between them.
  const marking = postRow({ role: 'system', content: taskLine(title) })
  const [, row] = await Promise.all([marking, postRow(result)])
  return row
}

/** Whether a task that is tried again was delivered after all: a crash or a full disk may have kept that from being noted. */
export async function wasDelivered(schedule: Schedule, title = schedule.title): Promise<boolean> {
  const { retryFromAt, lastRunAt } = schedule
  if (!retryFromAt || !lastRunAt) return false
  const rows = await conversation().then(
    (chat) => chat.rows,
    () => [],
  )
  // A clock that was fast has left rows of days to come.
  const isOfThisRun = (ts: number) => ts >= lastRunAt && ts <= Date.now()
  return rows.some(
    ({ role, content, ts }) => role === 'system' && isOfThisRun(ts) && content === taskLine(title),
  )
}
