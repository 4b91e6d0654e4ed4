// Counts days and messages since the user's first chat with the assistant, which talks more casually over time.

import { number } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'

interface Acquaintance {
  firstChatAt: number
  totalMessages: number
}

const file = stateFile<Acquaintance>(
  () => dataPath('bot', 'persona-state.json'),
  ({ firstChatAt, totalMessages }) => ({
    firstChatAt: number(firstChatAt) || Date.now(),
    totalMessages: number(totalMessages),
  }),
)

/** Counts a message of the user. `rows` is the length of the chat, which may have begun before messages were counted. */
export function countMessage(rows: number): void {
  file.change((known) => {
    known.totalMessages = Math.max(known.totalMessages + 1, rows)
  })
}

const DAY_MS = 24 * 60 * 60 * 1000
const NEW_DAYS = 7
const NEW_MESSAGES = 30
const OLD_DAYS = 60

/** Returns a part of the instructions for the model. It changes rarely, so it doesn't spoil the cache of the request. */
export function familiarity(): string {
  const { firstChatAt, totalMessages } = file.read()
  const days = Math.floor((Date.now() - firstChatAt) / DAY_MS)
  if (days < NEW_DAYS || totalMessages < NEW_MESSAGES)
    return 'Familiarity: STILL NEW. Be helpful and warm but not presumptuous — full sentences, no invented nicknames, earn the shorthand.'
  if (days < OLD_DAYS)
    return 'Familiarity: WARM (a few weeks of working together). You have rhythm now — be brief where you can, reference shared context casually ("the usual?"), gentle teasing is fine, drop the formalities.'
  return 'Familiarity: OLD PARTNERS (months of working together). Shorthand is the norm — skip preamble, anticipate what they mean, call back running threads and inside references naturally. Comfortable brevity reads as trust, not coldness.'
}
