import { startOf } from '../../shared/days.ts'
import { inOneLine } from '../../shared/text.ts'

// Phrases such as "last week" in a question, which say when something was written rather than what it says.

interface TemporalWindow {
  /** In milliseconds; the end is no part of it. */
  start: number
  end: number
  /** The question without the phrase. */
  cleaned: string
}

/** What a phrase spans, counted from today's day, week or month. The longer phrases stand before those they contain. */
const RULES: [phrase: RegExp, unit: 'day' | 'week' | 'month', from: number, to: number][] = [
  [/上上周|the week before last/i, 'week', -2, -1],
  [/上周|上星期|last week/i, 'week', -1, 0],
  [/本周|这周|这星期|this week/i, 'week', 0, 1],
  [/前天|the day before yesterday/i, 'day', -2, -1],
  [/昨天|yesterday/i, 'day', -1, 0],
  [/今天|today/i, 'day', 0, 1],
  [/上个?月|last month/i, 'month', -1, 0],
  [/本月|这个?月|this month/i, 'month', 0, 1],
  [/最近|recently|recent/i, 'day', -7, 1],
]

/** Null when the question says nothing about the time. */
export function parseTemporalWindow(query: string, now = Date.now()): TemporalWindow | null {
  const rule = RULES.find(([phrase]) => phrase.test(query))
  if (!rule) return null
  const [phrase, unit, from, to] = rule
  const today = new Date(now)
  const cleaned = inOneLine(query.replace(phrase, ' '))
  return { start: startOf(unit, from, today), end: startOf(unit, to, today), cleaned }
}
