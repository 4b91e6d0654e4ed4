// Tells whether a message to an agent is for later, when no model can say so. The assistant then answers, since it can set up a scheduled
// task for the agent, or hand the message over at once.

import { dayOf, minuteOfDay, timeOfMinutes } from '../../../../shared/dates/days.ts'
import { readTimes, type TimePhrase } from '../../../../shared/dates/read-times.ts'
import { parseMentions } from './agent-mentions.ts'
import { coverOthersWords } from './agent-names.ts'

/** "Tomorrow at 9, …" and "… every Friday". A time in the middle, as in "the job of 9 o'clock fails", belongs to the matter. */
export function isForLater(text: string, now = new Date()): boolean {
  const own = coverOthersWords(parseMentions(text).stripped)
  return readTimes(own, now).some((phrase) => {
    const { index, words, time, repeats } = phrase
    const begins = !/[\p{L}\p{N}]/u.test(own.slice(0, index))
    const ends = !/[\p{L}\p{N}]/u.test(own.slice(index + words.length))
    return liesAhead(phrase, now) && (begins || (ends && (time || repeats)))
  })
}

function liesAhead({ from, time, repeats }: TimePhrase, now: Date): boolean {
  const today = dayOf(now.getTime())
  if (repeats || !from) return Boolean(repeats || time)
  const isLaterToday = time !== undefined && time > timeOfMinutes(minuteOfDay(now))
  return from > today || (from === today && isLaterToday)
}
