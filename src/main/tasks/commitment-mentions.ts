// Finds out which commitments from meetings are mentioned in a message, by the assistant or by the user, and counts
// this.

import type { OpenAction } from '../../shared/contract/meetings.ts'
import { localDateStamp } from '../../shared/text.ts'
import { mentions } from '../../shared/words/terms.ts'
import { isUnwelcome } from '../chat/unwelcome-words.ts'
import { listOpenActions } from './action-items.ts'
import { changeNudges, nudgeKey } from './commitment-nudges.ts'
import { isEndlessCommitment } from './endless-commitments.ts'

/** Shorter messages, such as "Ok", mention nothing. */
const SHORTEST_MESSAGE = 4
const NUDGE_KEPT_MS = 90 * 24 * 60 * 60 * 1000

/** Counts the commitments that the assistant mentions in this message without having been asked, each once a day. */
export async function recordCommitmentsInAssistantMessage(message: string): Promise<void> {
  const isMentioned = mentions(message)
  const open = await listOpenActions(12, 20)
  const mentioned = open.filter(({ text }) => !isEndlessCommitment(text) && isMentioned(text))
  if (mentioned.length === 0) return

  const today = localDateStamp()
  const now = Date.now()
  changeNudges((nudges) => {
    const daysOf = (item: OpenAction) => nudges[nudgeKey(item)]?.days ?? []
    const newToday = mentioned.filter((item) => !daysOf(item).includes(today))
    for (const item of newToday) {
      nudges[nudgeKey(item)] = { days: [...daysOf(item), today], text: item.text, lastAt: now }
    }
    for (const [key, { lastAt }] of Object.entries(nudges)) {
      if (now - lastAt > NUDGE_KEPT_MS) delete nudges[key]
    }
    return newToday.length > 0
  })
}

/** Resets the count of commitments that the user mentions, unless they only ask not to be reminded any more. */
export function recordCommitmentsInUserMessage(message: string): void {
  if (message.trim().length < SHORTEST_MESSAGE || isUnwelcome(message)) return
  const isMentioned = mentions(message)
  changeNudges((nudges) => {
    const mentioned = Object.values(nudges).filter(({ days, text }) => days.length > 0 && isMentioned(text))
    for (const nudge of mentioned) Object.assign(nudge, { days: [], lastAt: Date.now() })
    return mentioned.length > 0
  })
}
