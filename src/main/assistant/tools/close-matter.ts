// What the user has done may stand in several places.

import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import { wordsToSay } from '../../../shared/tasks/plain-reminder.ts'
import { describeSpec } from '../../../shared/tasks/timing-words.ts'
import { inOneLine } from '../../../shared/text.ts'
import { comingReminders } from '../../followups/cancel-reminders.ts'
import { isSameMatterAs, saysJust } from '../../followups/same-matter.ts'
import { marksOfMeeting } from '../../meetings/meeting-marks.ts'
import { lineFromMeeting } from '../../meetings/summary/keep-marks.ts'
import { listOpenActions, titleAndDay } from '../../tasks/action-items.ts'
import { textLang } from '../conversation/reply-language.ts'
import { markStored } from '../trust/others-words.ts'
import type { Turn } from '../turn.ts'
import { nameNow } from './schedules/existing-tasks.ts'

const MEETINGS = 40
export const openActions = () => listOpenActions(MEETINGS, Number.POSITIVE_INFINITY, { withMuted: true })

/**
 * Several meetings may speak of what is done. But this week's report isn't last week's, so the model decides. Returns what it has to know
 * about that.
 */
export async function openElsewhere(done: string, turn: Turn): Promise<string> {
  const isSame = isSameMatterAs(done)
  const alike = (await openActions()).filter(({ text }) => isSame(text)).slice(0, MOST_OTHERS)
  if (alike.length === 0) return ''
  markStored(
    turn,
    alike.map(({ meetingId }) => marksOfMeeting(meetingId)),
  )
  const items = alike.map(
    ({ meetingId, text, meetingTitle, startedAt }) =>
      `"${lineFromMeeting(meetingId, text)}" (${titleAndDay(inOneLine(meetingTitle), startedAt)})`,
  )
  return ` Still open: ${items.join(', ')}. If one is the very same, tick it off, too.`
}

/**
 * Names the coming reminders that may be about what is done, so that the model can cancel them. Only it can tell whether one is for the
 * next time, or has taken the place of a note, and a reminder too many harms less than one that is lost.
 */
export function remindersLike(done: readonly string[]): string {
  // Whether a matter in Chinese is the same as one in English, only the model can tell.
  const mayBeMeant = (words: string) =>
    done.some((matter) => textLang(matter) !== textLang(words) || isSameMatterAs(matter)(words))
  // What may repeat a mail is only named if the model has just said the same.
  const isKnown = (task: Schedule) =>
    !(task.quotesOthers || task.quotesMail) || done.some(saysJust(nameNow(task)))
  // The title of "Call Ann about the contract" may only be "Ann".
  const others = comingReminders()
    .filter((task) => isKnown(task) && [nameNow(task), wordsToSay(task.instruction)!].some(mayBeMeant))
    .slice(0, MOST_OTHERS)
  if (others.length === 0) return ''
  return ` Still set: ${others.map(named).join(', ')}. If one is about the same matter, and neither for another time nor in place of this, cancel it, too.`
}

const MOST_OTHERS = 5
const named = (task: Schedule) => `"${nameNow(task)}" (${describeSpec(task.spec)})`
