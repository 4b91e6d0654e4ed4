// Finds phrases such as "last week" in a question, which say when something was written rather than what it says.

import { startOf } from '../../shared/dates/days.ts'
import { inOneLine } from '../../shared/text.ts'
import { chineseSegments } from '../../shared/words/word-edges.ts'

interface TemporalWindow {
  /** The first millisecond, and the one after the last. */
  start: number
  end: number
  /** The question without the phrase. */
  cleaned: string
}

/**
 * Where the time of each phrase begins and ends, counted from the current day, week or month. A phrase that contains another one
 * comes before it.
 */
const RULES: [phrase: RegExp, unit: 'day' | 'week' | 'month', from: number, to: number][] = [
  [/上上周|\bthe week before last\b/gi, 'week', -2, -1],
  [/上周|上星期|\blast week\b/gi, 'week', -1, 0],
  [/本周|这周|这星期|\bthis week\b/gi, 'week', 0, 1],
  [/前天|\bthe day before yesterday\b/gi, 'day', -2, -1],
  [/昨天|\byesterday\b/gi, 'day', -1, 0],
  [/今天|\btoday\b/gi, 'day', 0, 1],
  [/上个?月|\blast month\b/gi, 'month', -1, 0],
  [/本月|这个?月|\bthis month\b/gi, 'month', 0, 1],
  [/最近|\b(?:recently|recent)\b/gi, 'day', -7, 1],
]

/** Returns the time that a question names, or null. */
export function parseTemporalWindow(query: string, now = Date.now()): TemporalWindow | null {
  for (const [phrase, unit, from, to] of RULES) {
    const found = [...query.matchAll(phrase)].find(({ index }) => !isWithinWord(query, index))
    if (!found) continue
    const today = new Date(now)
    // For "yesterday's notes", only "notes" is left.
    const after = query.slice(found.index + found[0].length).replace(/^['’]s(?!\p{L})/u, '')
    const rest = `${query.slice(0, found.index)} ${after}`
    return { start: startOf(unit, from, today), end: startOf(unit, to, today), cleaned: inOneLine(rest) }
  }
  return null
}

/** How many characters before and after a position are split into words, to see whether it is inside one of them. */
const REACH = 6

/** Whether a position is inside a word. 成本月报 is a report of costs (成本), not of this month (本月). */
function isWithinWord(text: string, at: number): boolean {
  const start = Math.max(0, at - REACH)
  const around = text.slice(start, at + REACH)
  return chineseSegments(around).some(
    ({ segment, index }) => start + index < at && start + index + segment.length > at,
  )
}
