// Runs a scheduled task that is due. A plain reminder is delivered as it is. For any other task the assistant takes a
// turn, in which a coding agent may do the work.

import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import { type InterfaceLanguage, languageOfCode, type Texts } from '../../../shared/interface-language.ts'
import { asReminder, isPlainReminder } from '../../../shared/tasks/plain-reminder.ts'
import { taskOf } from '../../../shared/tasks/task-line.ts'
import { errMsg } from '../../../shared/text.ts'
import { holdCalls } from '../../assistant/approvals/held-calls.ts'
import { speaking } from '../../assistant/conversation/speaking.ts'
import { conversation } from '../../chat/conversation.ts'
import { marksOfAll } from '../../chat/marks.ts'
import { ridersOfBrief } from '../../chat/outbox.ts'
import { isWeeklyRecap, saveWeeklyRecap } from '../../chat/weekly-recaps.ts'
import { isOnlineQuick } from '../../gateway/online.ts'
import { isBrief } from '../../tasks/schedules/briefs.ts'
import { recordRunDelivered, requestRetry } from '../../tasks/schedules/record-runs.ts'
import { hasBeenCutOffTooOften } from '../../tasks/schedules/run-state.ts'
import { chatLanguage } from '../notice-language.ts'
import { quietly } from '../quietly.ts'
import { showResultBanner } from '../result-banner.ts'
import { CANCELLED, knownReason, mayPass } from '../turn-failure.ts'
import { isTurnTaken, type SlotTurn, takeTurn, wasDropped } from '../turn-slot.ts'
import { deliver, postResult, wasDelivered } from './deliver.ts'
import { remind } from './remind.ts'
import { dueText, failureText, offlineText } from './scheduled-fallback.ts'
import { messageFrom, type TaskAnswer } from './scheduled-reply.ts'
import { type TaskTurn, workOn } from './scheduled-worker.ts'

/** Whether a task can begin now. A plain reminder doesn't need the assistant, so it never has to wait. */
export function canBegin({ instruction }: Schedule): boolean {
  return isPlainReminder(instruction) || !isTurnTaken()
}

export async function runScheduledTask(schedule: Schedule): Promise<void> {
  if (isPlainReminder(schedule.instruction)) await remind(schedule)
  else await takeTurn(schedule.title, (turn) => carryOut(schedule, turn))
}

async function carryOut(schedule: Schedule, slot: SlotTurn): Promise<void> {
  if (await wasDelivered(schedule)) return recordRunDelivered(schedule.id)
  const { rows } = await conversation()
  const turn: TaskTurn = { ...slot, ...speaking(chatLanguage(rows, schedule.title)), rows }
  if (hasBeenCutOffTooOften(schedule)) return giveUp(schedule, turn.say(failureText(schedule)))
  if (!isOnlineQuick()) return tryLater(schedule, offlineText(schedule), turn)
  let reply: TaskAnswer
  try {
    reply = await workOn(schedule, turn)
    turn.signal.throwIfAborted()
  } catch (error) {
    return handleFailure(schedule, error, turn)
  }
  await deliverReply(schedule, reply, languageOfCode(turn.language))
}

async function deliverReply(schedule: Schedule, reply: TaskAnswer, spoken: InterfaceLanguage): Promise<void> {
  const { id, title } = schedule
  const message = messageFrom(schedule, reply, spoken)
  if (!message) return recordRunDelivered(id)
  // Nothing may stand between a card and its buttons.
  const hasCard = reply.held.length + reply.prepared.length > 0
  const riders = isBrief(schedule) && !hasCard ? quietly(ridersOfBrief) : null
  if (riders) {
    message.content = [message.content.trimEnd(), ...riders.lines].join('\n')
    Object.assign(message, marksOfAll([message, riders.marks]))
  }
  const content = [reply.standsInFor, message.content].filter(Boolean).join('\n\n')
  // Why an agent hasn't done it can be read in the chat.
  const row = await deliver(schedule, { ...message, content }, { banner: message.content })
  if (row && riders) quietly(riders.recordSaid)
  if (row) holdCalls(reply.held, row)
  if (isWeeklyRecap(title)) {
    quietly(() => saveWeeklyRecap({ text: message.content, ...marksOfAll([message, schedule]) }))
  }
}

/** Tries the task again later if that may help. Otherwise tells the user why it failed. */
async function handleFailure(schedule: Schedule, error: unknown, turn: TaskTurn): Promise<void> {
  const { id, title } = schedule
  console.log(`[schedules] ${id} brought nothing: ${errMsg(error)}`)
  const { signal, say } = turn
  const failure = failureText(schedule, error)
  if (wasDropped(signal)) {
    // The user has cleared the chat and perhaps didn't want to cancel the task, so they are told outside of the chat.
    showResultBanner(title, say(failure), schedule.id)
    recordRunDelivered(id)
  } else if (signal.aborted) {
    await postResult(title, { role: 'system', content: say(CANCELLED) })
    recordRunDelivered(id)
  } else if (mayPass(error)) {
    await tryLater(schedule, knownReason(error) ? failure : offlineText(schedule), turn)
  } else {
    await giveUp(schedule, say(failure))
  }
}

async function tryLater(schedule: Schedule, reason: Texts, { say }: TaskTurn): Promise<void> {
  const reminder = asReminder(schedule)
  if (reminder) return remind(reminder)
  if (!requestRetry(schedule.id)) {
    const lastWords = say(reason)
    // In a week without network, the user needn't read every day that a routine was skipped.
    if (await isLastResult(schedule, lastWords)) return recordRunDelivered(schedule.id)
    return giveUp(schedule, lastWords)
  }
  // Most failures are over within half a minute. If the second try fails too, the user must know that the task is due.
  if (schedule.retryCount === 1) showResultBanner(schedule.title, say(dueText(schedule)), schedule.id)
}

/** Whether the chat already has these words as the latest result of a routine. */
async function isLastResult({ title, spec }: Schedule, words: string): Promise<boolean> {
  const { rows } = await conversation()
  const last = rows.findLast((row, at) => taskOf(row, rows[at - 1]) === title.trim())
  return spec.kind !== 'once' && last?.content === words
}

async function giveUp(schedule: Schedule, content: string): Promise<void> {
  await deliver(schedule, { content, quotesOthers: false })
}
