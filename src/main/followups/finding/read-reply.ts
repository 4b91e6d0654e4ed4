// Reads the loops out of a model's reply. Everything is checked, since the reply may have any form.

import { clamp } from '../../../shared/clamp.ts'
import { isDay, minutesOf, shiftDay, timeOfMinutes } from '../../../shared/dates/days.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { list, onlyText, record, trimmed } from '../../../shared/untrusted.ts'
import {
  type FoundLoop,
  KINDS,
  LONGEST_WHAT,
  MOST_PEOPLE,
  type ResolvedLoop,
  SHORTEST_WHAT,
  type Stakes,
} from '../loop.ts'

/** A text that is a little too long is cut. One that is longer than this describes no loop and is left out. */
const LONGEST_LINE = 160
const QUOTE_CHARS = 200
const WHY_CHARS = 200
const LEAST_CONFIDENCE = 0.5
const USUAL_CONFIDENCE = 0.6
const OLDEST_DUE_DAYS = 60
const FURTHEST_DUE_DAYS = 730

const LOOP_ID = /^[a-z]{8}$/
/** Names under which a model may list the user among the other people. */
const THE_USER = new Set(['me', 'i', 'user', 'the user', '我', '自己', '本人', 'speaker'])

/**
 * Returns at most `max` new loops, and the open loops that are done according to the model. Dates that are too far from
 * `today` are left out.
 */
export function readFoundLoops(
  answer: unknown,
  { max, today }: { max: number; today: string },
): { loops: FoundLoop[]; resolved: ResolvedLoop[] } {
  const { loops: found, resolved } = record(answer)
  const loops: FoundLoop[] = []
  for (const row of list(found)) {
    if (loops.length >= max) break
    const loop = asFoundLoop(record(row), today)
    if (loop) loops.push(loop)
  }
  return { loops, resolved: list(resolved).flatMap(asResolved) }
}

function asFoundLoop(row: Record<string, unknown>, today: string): FoundLoop | null {
  const what = line(row.what)
  const confidence = clamp(numberOr(row.confidence, USUAL_CONFIDENCE), 0, 1)
  if (what.length < SHORTEST_WHAT || what.length > LONGEST_LINE || confidence < LEAST_CONFIDENCE) return null

  const quote = excerpt(line(row.quote), 0, QUOTE_CHARS)
  const sameAs = trimmed(row.same_as)
  const source = trimmed(row.source).replace(/^\[|\]$/g, '')
  const { action } = row
  return {
    what: excerpt(what, 0, LONGEST_WHAT).trim(),
    kind: KINDS.find((kind) => kind === row.kind) ?? 'mine',
    who: otherPeople(row.who),
    ...dueOf(row, today),
    origin: row.origin === 'inferred' ? 'inferred' : 'explicit',
    stakes: clamp(Math.round(numberOr(row.stakes, 2)), 1, 3) as Stakes,
    confidence,
    ...(quote && { quote }),
    ...(LOOP_ID.test(sameAs) && { sameAs }),
    ...(source && { source }),
    ...(Number.isInteger(action) && Number(action) >= 0 && { action: Number(action) }),
  }
}

function dueOf(
  row: Record<string, unknown>,
  today: string,
): Pick<FoundLoop, 'due' | 'dueSource' | 'dueTime'> {
  const due = trimmed(row.due)
  if (!isDay(due) || due < shiftDay(today, -OLDEST_DUE_DAYS) || due > shiftDay(today, FURTHEST_DUE_DAYS))
    return {}

  const minutes = minutesOf(trimmed(row.due_time))
  return {
    due,
    dueSource: row.due_source === 'inferred' ? 'inferred' : 'stated',
    ...(minutes !== null && { dueTime: timeOfMinutes(minutes) }),
  }
}

function otherPeople(who: unknown): string[] {
  const names = list(who)
    .map(line)
    .filter((name) => name.length >= 2 && name.length <= 60 && !THE_USER.has(name.toLowerCase()))
  return [...new Set(names)].slice(0, MOST_PEOPLE)
}

function asResolved(row: unknown): ResolvedLoop[] {
  const { id, why } = record(row)
  const read = { id: trimmed(id), why: excerpt(line(why), 0, WHY_CHARS) }
  return LOOP_ID.test(read.id) ? [read] : []
}

function line(value: unknown): string {
  return inOneLine(onlyText(value) ?? '')
}

function numberOr(value: unknown, absent: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : absent
}
