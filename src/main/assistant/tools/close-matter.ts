// Finds what the user has done, which may stand in several places.

import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import type { OpenAction } from '../../../shared/contract/meetings.ts'
import { inOneLine } from '../../../shared/text.ts'
import { mentions } from '../../../shared/words/terms.ts'
import { theOneCalled } from '../../../shared/words/the-one-called.ts'
import { cancelReminders, comingReminders } from '../../followups/cancel-reminders.ts'
import { isSameMatterAs } from '../../followups/same-matter.ts'
import { lineNow, listActionItems, tickActionItem } from '../../tasks/action-items.ts'
import { textLang } from '../conversation/reply-language.ts'
import { markStored } from '../trust/others-words.ts'
import type { Turn } from '../turn.ts'
import { nameNow } from './schedules/existing-tasks.ts'
import { describeSpec } from './schedules/schedule-timing.ts'

const MEETINGS = 40

/** Returns the open action item that these words mean, or null if that isn't clear. */
export async function findOpenAction(words: string): Promise<OpenAction | null> {
  const open = (await listActionItems(MEETINGS)).filter(({ done }) => !done)
  const nameOf = ({ text, startedAt }: OpenAction) => lineNow(text, startedAt)
  return theOneCalled(words, open, { nameOf, isAlike: [isSameMatterAs(words), mentions(words)] })
}

/** Ticks off what is done also where other meetings speak of it, and returns what the model has to know about that. */
export async function tickOffElsewhere(done: string): Promise<string> {
  const isSame = isSameMatterAs(done)
  const open = (await listActionItems(MEETINGS)).filter((item) => !item.done)
  const same = open.filter(({ text, startedAt }) => isSame(lineNow(text, startedAt)))
  for (const { meetingId, key } of same) tickActionItem(meetingId, key, true)
  return same.map(({ text, meetingTitle }) => ` And "${text}" from "${inOneLine(meetingTitle)}" ✓`).join('')
}

/** Returns the coming reminder that these words mean, or null if that isn't clear. */
export function findReminder(words: string): Schedule | null {
  return theOneCalled(words, comingReminders(), { nameOf: nameNow, isAlike: [isSameMatterAs(words)] })
}

/** Cancels the coming reminders of what is done, and returns what the model has to know about that. */
export function withoutReminders(done: readonly string[], turn: Turn): string {
  const cancelled = cancelReminders(done)
  markStored(turn, cancelled)
  const told = cancelled.map((task) => ` Cancelled its reminder ${named(task)}.`)
  // Whether a matter in Chinese is the same as one in English, only the model can tell.
  const isForeign = (task: Schedule) => done.some((matter) => textLang(matter) !== textLang(nameNow(task)))
  const isOwn = ({ quotesOthers, quotesMail }: Schedule) => !quotesOthers && !quotesMail
  const others = comingReminders()
    .filter((task) => isOwn(task) && isForeign(task))
    .slice(0, MOST_OTHERS)
  if (others.length > 0) {
    told.push(` Still set: ${others.map(named).join(', ')}. If one is about the same matter, cancel it, too.`)
  }
  return told.join('')
}

const MOST_OTHERS = 5
const named = (task: Schedule) => `"${nameNow(task)}" (${describeSpec(task.spec)})`
