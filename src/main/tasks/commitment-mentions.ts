// Finds in what was said, by the assistant or by the user, the commitments that it is about.

import type { OpenAction } from '../../shared/contract/meetings.ts'
import { localDateStamp } from '../../shared/text.ts'
import { mentions } from '../../shared/words/terms.ts'
import { isUnwelcome } from '../chat/unwelcome-words.ts'
import { listOpenActions } from './action-items.ts'
import { changeNudges, nudgeKey } from './commitment-nudges.ts'
import { isEvergreenCommitment } from './evergreen.ts'

/** "Ok" speaks of nothing. */
const SHORTEST_MESSAGE = 4
const ROW_LIVES_MS = 90 * 24 * 60 * 60 * 1000

/** Counts the commitments that the assistant brought up by itself in this message: each once a day. */
export async function recordCommitmentsMentioned(message: string): Promise<void> {
  const isMentioned = mentions(message)
  const open = await listOpenActions(12, 20)
  const mentioned = open.filter(({ text }) => !isEvergreenCommitment(text) && isMentioned(text))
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
      if (now - lastAt > ROW_LIVES_MS) delete nudges[key]
    }
    return newToday.length > 0
  })
}

/** What the user takes up may be brought up again, unless they only ask to be left alone with it. */
export function recordCommitmentsTakenUp(message: string): void {
  if (message.trim().length < SHORTEST_MESSAGE || isUnwelcome(message)) return
  const isMentioned = mentions(message)
  changeNudges((nudges) => {
    const takenUp = Object.values(nudges).filter(({ days, text }) => days.length > 0 && isMentioned(text))
    for (const nudge of takenUp) Object.assign(nudge, { days: [], lastAt: Date.now() })
    return takenUp.length > 0
  })
}
