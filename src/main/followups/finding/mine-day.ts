// Finds the open loops in all that the user said and wrote on one day.

import { dayWords, shortDate } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import type { LoopCandidate, MinedLoop } from '../loop.ts'
import { askForLoops, keepFound, searchOnce } from './find-loops.ts'
import { DAY_PROMPT } from './prompts.ts'

const TIMEOUT_MS = 45_000
const MOST_LOOPS = 4
/** What belongs to no moment of the day counts as said in the evening. */
const EVENING_MINUTES = 18 * 60

export interface DayMaterial {
  /** In blocks, each headed by its "[key]". */
  text: string
  /** What each block is called for people, by its key. */
  labels: Map<string, string>
}

/**
 * Adds a day's loops to the ledger, once. Never fails: a day that no model has read is left for another try.
 * @awaited
 */
export async function mineDay(material: DayMaterial, day: string): Promise<void> {
  if (material.text.trim()) await searchOnce(`day:${day}`, () => searchDay(material, day))
}

async function searchDay({ text, labels }: DayMaterial, day: string): Promise<void> {
  const { loops, resolved } = await askForLoops(DAY_PROMPT, {
    material: [`THE DAY: ${day} — ${dayWords(day)}`, '', text, ''],
    mostLoops: MOST_LOOPS,
    timeoutMs: TIMEOUT_MS,
  })
  keepFound(
    `day:${day}`,
    { source: 'day', day },
    {
      loops: loops.map((loop) => candidate(loop, labels, day)),
      resolved,
      settled: `settled on ${dayWords(day)}`,
      until: atLocal(day, 24 * 60),
    },
  )
}

function candidate(loop: MinedLoop, labels: Map<string, string>, day: string): LoopCandidate {
  const source = loop.source !== undefined && labels.has(loop.source) ? loop.source : undefined
  const [, meetingId] = /^meeting:(.+)$/s.exec(source ?? '') ?? []
  // What was asked in the morning and done by noon is no news in the evening.
  const [, askedAt] = /^chat:(\d+)$/.exec(source ?? '') ?? []
  return {
    ...loop,
    evidence: {
      key: source ?? `day:${day}`,
      label: labels.get(source ?? '') || `what you said on ${shortDate(atLocal(day))}`,
      ...(loop.quote && { quote: loop.quote }),
      at: askedAt ? Number(askedAt) : Math.min(Date.now(), atLocal(day, EVENING_MINUTES)),
    },
    ...(meetingId && { links: { meetingId } }),
  }
}
