// Delivers the result of a scheduled task to the user: as a banner on the screen and as a row in the chat.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import { taskLine } from '../../../shared/tasks/task-line.ts'
import { errMsg } from '../../../shared/text.ts'
import { conversation, type NewMessage } from '../../chat/conversation.ts'
import { type AssistantWords, assistantRow, postBelow } from '../../chat/post-row.ts'
import { recordRunDelivered } from '../../tasks/schedules/record-runs.ts'
import { showResultBanner } from '../result-banner.ts'

interface Wording {
  title?: string
  /** What the banner says, which has room for little. */
  banner?: string
}

/** Delivers a result and marks the run as done. Returns the row in the chat, or null when the chat could not be read. */
export async function deliver(
  schedule: Schedule,
  words: AssistantWords,
  { title = schedule.title, banner = words.content }: Wording = {},
): Promise<BotMessage | null> {
  // The banner comes first: after a crash, `wasDelivered` takes a row in the chat as proof that the user was told.
  showResultBanner(title, banner, schedule.id)
  // The row also repeats the title or the text of the task, which other people may have written.
  const marks = {
    quotesOthers: words.quotesOthers || schedule.quotesOthers === true,
    quotesMail: words.quotesMail || schedule.quotesMail,
  }
  const row = await postResult(title, assistantRow({ ...words, ...marks })).catch((error) => {
    console.error(`[schedules] ${schedule.id} is missing in the conversation: ${errMsg(error)}`)
    return null
  })
  recordRunDelivered(schedule.id)
  return row
}

/** Adds the title of a task and its result to the chat. */
export function postResult(title: string, result: NewMessage): Promise<BotMessage> {
  return postBelow(taskLine(title), result)
}

/**
 * Whether the result of a run that is about to be repeated is already in the chat. A crash or a full disk may have
 * prevented that from being recorded.
 */
export async function wasDelivered(schedule: Schedule, title = schedule.title): Promise<boolean> {
  const { retryFromAt, lastRunAt } = schedule
  if (!retryFromAt || !lastRunAt) return false
  const rows = await conversation().then(
    (chat) => chat.rows,
    () => [],
  )
  // The clock may once have been wrong, so rows can have times in the future.
  const isOfThisRun = (ts: number) => ts >= lastRunAt && ts <= Date.now()
  return rows.some(
    ({ role, content, ts }) => role === 'system' && isOfThisRun(ts) && content === taskLine(title),
  )
}
