// A turn that was cancelled, or interrupted because Ombrel was closed, may have done something all the same. The user
// doesn't know that and may send the message again. The model is then told what was done, so that nothing is done or sent
// twice.

import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { isOfTask } from '../../shared/tasks/task-line.ts'
import { record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { lastingWork, refuseDuringAccountChange } from '../foundation/running-work.ts'
import { listFile } from '../foundation/state-file.ts'
import { getIdentity } from '../service/local-service.ts'
import { nameOfCall } from './approvals/call-view.ts'
import { formatActions, logAction, readActions } from './recall/action-log.ts'
import { unsure } from './tool.ts'
import { markStored } from './trust/others-words.ts'
import type { ToolCall, Turn } from './turn.ts'

const running = new Set<ToolCall>()

/** Stores the running calls, so that the next start knows which of them were interrupted. */
const file = listFile<ToolCall>(
  () => dataPath('bot', 'under-way.json'),
  (stored) => stored.map(record).map(({ name, args }) => ({ name: text(name), args: record(args) })),
)

/** Runs a call that changes something, and keeps track of it while it runs. It may outlast its turn. */
export async function trackRunning<Result>(
  call: ToolCall,
  run: () => Result | Promise<Result>,
): Promise<Result> {
  // Another program may have signed in somebody else, in whose name the call would then run.
  await getIdentity()
  refuseDuringAccountChange()
  logInterrupted()
  running.add(call)
  saveRunning()
  try {
    return await lastingWork('answer', async () => run())
  } finally {
    running.delete(call)
    saveRunning()
  }
}

/**
 * Adds the calls that were interrupted when Ombrel was last closed to the action log, since they may have gone through.
 */
function logInterrupted(): void {
  if (running.size > 0) return
  const interrupted = file.read()
  if (interrupted.length === 0) return
  for (const call of interrupted) {
    const result = unsure('Ombrel was closed before an answer came: it may have gone through.')
    logAction(call, result, { quotesOthers: true, quotesMail: true })
  }
  saveRunning()
}

function saveRunning(): void {
  try {
    file.write([...running])
  } catch {
    // The file is only needed after a crash.
  }
}

/**
 * Returns what the model has to know before it answers the last of these rows: what was done for earlier messages that
 * got no answer. Empty if there are none.
 */
export function unansweredActions(rows: readonly BotMessage[], turn: Turn): string {
  logInterrupted()
  const answered = rows.findLastIndex((row, at) => row.role === 'assistant' && !isOfTask(row, rows[at - 1]))
  const unanswered = rows.slice(answered + 1, -1).find(({ role }) => role === 'user')
  if (!unanswered) return ''
  const since = Math.max(unanswered.ts, rows[answered]?.ts ?? 0)
  const actions = readActions().filter(({ at }) => at >= since)
  const done = formatActions(actions)
  const going = [...running].map((call) => `- still under way: ${nameOfCall(call, 'en')}`)
  const lines = [done, ...going].filter(Boolean)
  if (lines.length === 0) return ''
  markStored(turn, [...actions, ...going.map(() => ({ quotesOthers: true, quotesMail: true }))])
  return [
    "The user's message before this one got no answer, because the turn was cancelled or cut off. This came of it all the same:",
    ...lines,
    'Do NOT do any of it again unless the user clearly wants it a second time: tell them what is done already.',
  ].join('\n')
}
