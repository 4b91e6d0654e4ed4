// A turn that was cancelled, or cut off by the end of Ombrel, may have done something all the same. Nobody has told the user,
// who will ask for it again: nothing must then be done, or sent, a second time.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import { taskOf } from '../../../shared/tasks/task-line.ts'
import { record, text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { lastingWork } from '../../foundation/lasting-work.ts'
import { refuseDuringAccountChange } from '../../foundation/running-work.ts'
import { listFile } from '../../foundation/state-file.ts'
import { getIdentity } from '../../service/local-service.ts'
import { nameOfCall } from '../approvals/call-view.ts'
import { formatActions, logAction, readActions } from '../recall/action-log.ts'
import { unsure } from '../tools/tool.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { markOthersWords } from './others-words.ts'

const underWay = new Set<ToolCall>()

/** The same on the disk, where the next start finds what this one leaves. */
const file = listFile<ToolCall>(
  () => dataPath('bot', 'under-way.json'),
  (stored) => stored.map(record).map(({ name, args }) => ({ name: text(name), args: record(args) })),
)

/** For calls that change something: they may go on after their turn. */
export async function whileUnderWay<Result>(
  call: ToolCall,
  run: () => Result | Promise<Result>,
): Promise<Result> {
  // Another program may have signed somebody else in, and it would be done in their name.
  await getIdentity()
  refuseDuringAccountChange()
  logCutOff()
  underWay.add(call)
  keepUnderWay()
  try {
    return await lastingWork('answer', async () => run())
  } finally {
    underWay.delete(call)
    keepUnderWay()
  }
}

/** What Ombrel was doing when it ended the last time may have gone through. */
function logCutOff(): void {
  if (underWay.size > 0) return
  const cutOff = file.read()
  if (cutOff.length === 0) return
  for (const call of cutOff) {
    const result = unsure('Ombrel was closed before an answer came: it may have gone through.')
    logAction(call, result, { quotesOthers: true })
  }
  keepUnderWay()
}

function keepUnderWay(): void {
  try {
    file.write([...underWay])
  } catch {
    // The store has logged it, and only a crash would need it.
  }
}

/** What the model has to know of it before it answers the last of these rows; empty when there is nothing. */
export function unansweredDeeds(rows: readonly BotMessage[], turn: Turn): string {
  logCutOff()
  const answered = rows.findLastIndex(
    (row, at) => row.role === 'assistant' && taskOf(row, rows[at - 1]) === null,
  )
  const unanswered = rows.slice(answered + 1, -1).find(({ role }) => role === 'user')
  if (!unanswered) return ''
  const since = Math.max(unanswered.ts, rows[answered]?.ts ?? 0)
  const actions = readActions().filter(({ at }) => at >= since)
  const done = formatActions(actions)
  const going = [...underWay].map((call) => `- still under way: ${nameOfCall(call, 'en')}`)
  const deeds = [done, ...going].filter(Boolean)
  if (deeds.length === 0) return ''
  if (going.length > 0 || actions.some(({ quotesOthers }) => quotesOthers)) markOthersWords(turn, 'atHand')
  return [
    "The user's message before this one got no answer, because the turn was cancelled or cut off. This came of it all the same:",
    ...deeds,
    'Do NOT do any of it again unless the user clearly wants it a second time: tell them what is done already.',
  ].join('\n')
}
