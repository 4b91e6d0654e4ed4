// Records what the user says about open loops, with a button below a message or in the chat.

import { atLocal, MORNING, shiftDay } from '../../shared/dates/days.ts'
import type { InterfaceLanguage, Texts } from '../../shared/interface-language.ts'
import { localDateStamp } from '../../shared/text.ts'
import { mentions } from '../../shared/words/terms.ts'
import { isUnwelcome } from '../chat/unwelcome-words.ts'
import { logDecision } from '../foundation/log/evaluation-log.ts'
import { tickActionItem } from '../tasks/action-items.ts'
import { setTodoDone } from '../tasks/todos.ts'
import { closedAt, closeLoop, isUnsettled, REFUSED, reopenLoop } from './close-loop.ts'
import { changeLedger, readLedger } from './ledger.ts'
import type { FollowUpLoop } from './loop.ts'
import { followUpMode } from './mode.ts'

/** Shorter messages, such as "Ok", mention nothing. */
const SHORTEST_MESSAGE = 4
const MOST_REFUSED = 20

export type LoopAnswer = 'done' | 'later' | 'drop'

interface Labels {
  one: string
  several: string
}

const CHIPS: { answer: LoopAnswer; labels: Texts<Labels> }[] = [
  {
    answer: 'done',
    labels: {
      en: { one: 'Done', several: 'All handled' },
      zh: { one: '完成了', several: '都处理了' },
    },
  },
  {
    answer: 'later',
    labels: {
      en: { one: 'Tomorrow', several: 'Tomorrow' },
      zh: { one: '明天再说', several: '明天再说' },
    },
  },
  {
    answer: 'drop',
    labels: {
      en: { one: "Don't raise this", several: "Don't raise these" },
      zh: { one: '别再提了', several: '这些别再提' },
    },
  },
]

/**
 * Returns the lines that the chat shows as buttons below a message about loops. One click answers for all of its loops,
 * without asking a model.
 */
export function feedbackChips(ids: string[], language: InterfaceLanguage): string[] {
  if (ids.length === 0) return []
  return CHIPS.map(({ answer, labels }) => {
    const { one, several } = labels[language]
    return `>>> [loop_${answer}:${ids.join('.')}] ${ids.length === 1 ? one : several}`
  })
}

/**
 * Applies the user's answer to these loops, except closed ones, and returns the texts of the loops that have changed.
 * When the answer is "done", their to-dos and action items are ticked too.
 */
export function answerFollowUps(answer: LoopAnswer, ids: string[]): string[] {
  const answered = changeLedger(({ loops, drops }) => {
    const asked = loops.filter((loop) => ids.includes(loop.id) && isUnsettled(loop))
    for (const loop of asked) {
      const { kind, origin } = loop
      if (answer === 'later') {
        reopenLoop(loop)
        loop.snoozedUntil = atLocal(shiftDay(localDateStamp(), 1), MORNING)
      } else if (answer === 'done') {
        closeLoop(loop, 'done', 'the user said it is done')
      } else {
        closeLoop(loop, 'dropped', REFUSED)
        drops.push({ at: Date.now(), kind, origin })
      }
    }
    return asked
  })
  if (answered.length === 0) return []
  // Ticking calls back to close the loops, which does nothing because they are already closed.
  if (answer === 'done') answered.forEach(tickElsewhere)
  const whats = answered.map(({ what }) => what)
  logDecision('follow-ups', { kind: 'answer', action: answer, ids, whats })
  return whats
}

/** What the user doesn't want to be reminded of, the latest first. To-dos may still hold it. */
export function refusedLoops(): FollowUpLoop[] {
  const refused = readLedger().loops.filter(({ closedWhy }) => closedWhy === REFUSED)
  return refused.sort((one, other) => closedAt(other) - closedAt(one)).slice(0, MOST_REFUSED)
}

function tickElsewhere({ id, links = {} }: FollowUpLoop): void {
  const { todoId, meetingId, actionKey } = links
  try {
    if (todoId) setTodoDone(todoId, true)
    if (meetingId && actionKey) tickActionItem(meetingId, actionKey, true)
  } catch (error) {
    // The meeting may have been deleted, for example. The loop stays done.
    console.warn(`[followUps] ${id} was not ticked off everywhere:`, error)
  }
}

/** Records which loops a message of the user mentions, so that earlier reminders of them no longer count as ignored. */
export function recordLoopsInUserMessage(message: string): void {
  if (message.trim().length < SHORTEST_MESSAGE || followUpMode() === 'off') return
  // "Stop reminding me of the quote" mentions the quote, but must not lead to new reminders.
  if (isUnwelcome(message)) return
  const isMentioned = mentions(message)
  changeLedger(({ loops }) => {
    for (const loop of loops) {
      if (loop.status === 'open' && loop.raises.length > 0 && isMentioned(loop.what))
        loop.touchedAt = Date.now()
    }
  })
}
