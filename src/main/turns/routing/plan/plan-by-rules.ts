// Plans the work of agents by fixed rules, for when no model could do it.

import { dayOf, minuteOfDay, timeOfMinutes } from '../../../../shared/dates/days.ts'
import { readTimes, type TimePhrase } from '../../../../shared/dates/read-times.ts'
import { parseMentions, taskIn } from '../words/agent-mentions.ts'
import { coverOthersWords } from '../words/agent-names.ts'
import { asksIn } from '../words/asked-agents.ts'
import { MOST_AGENTS, type TeamPlan } from './plan-shape.ts'
import { type RecentRun, reviewAsk, secondOpinionAsk } from './review-asks.ts'
import { chainFromSplit, splitAsk, stepsOf } from './split-ask.ts'

/** The plan that a message makes plain by its form; null if no agent has an "@". */
export function planByRules(text: string, run: RecentRun): TeamPlan | null {
  const plan = (mode: TeamPlan['mode'], steps: TeamPlan['steps']) => ({ mode, steps, notWorking: [] })
  const review = reviewAsk(text)
  if (review) {
    const [writer, reviewer] = stepsOf([
      { agent: review.writer, task: review.task },
      { agent: review.reviewer, task: text },
    ])
    return plan('review', [writer!, { ...reviewer!, after: ['a'] }])
  }
  const task = taskIn(text)
  const judge = secondOpinionAsk(text, run)
  if (judge) return plan('second_opinion', stepsOf([{ agent: judge, task }]))
  const parts = splitAsk(text)
  if (parts) {
    const chain = chainFromSplit(parts)
    return chain ? plan('chain', chain) : plan('split', stepsOf(parts))
  }
  const { agents: tags } = parseMentions(text)
  const asked = [...new Set(asksIn(text).map(({ id }) => id))]
  const working = (asked.length > 0 ? asked : tags).slice(0, MOST_AGENTS)
  if (working.length === 0) return null
  const steps = stepsOf(working.map((agent) => ({ agent, task })))
  // "@codex translate what @claude said above".
  const objects = asked.length > 0 ? tags.filter((id) => !asked.includes(id)) : []
  const notWorking = objects.map((agent) => ({ agent, as: 'object' as const }))
  return { mode: working.length > 1 ? 'together' : 'single', steps, notWorking }
}

/**
 * Whether a message to an agent is for later, as with "Tomorrow at 9, …" and "… every Friday". A time in the middle, as in "the job of
 * 9 o'clock fails", belongs to the matter.
 */
export function isForLater(text: string): boolean {
  const now = new Date()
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
