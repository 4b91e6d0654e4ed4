// Finds the open loops in everything that the user said and wrote on one day.

import { dayWords, shortDate } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import type { FoundLoop, LoopCandidate } from '../loop.ts'
import { DAY_PROMPT } from './prompts.ts'
import { askModelForLoops, recordFoundLoops, searchOnce } from './search-text.ts'

const TIMEOUT_MS = 45_000
const MOST_LOOPS = 4
/** When the time of something isn't known, it counts as said at six in the evening. */
const EVENING_MINUTES = 18 * 60

export interface DayMaterial {
  /** Consists of blocks, each with its "[key]" as a heading. */
  text: string
  /** The blocks that the user alone has written or spoken. */
  own: string
  /** The name of each block for people, by its key. */
  labels: Map<string, string>
}

/**
 * Adds the open loops of a day to the ledger, once for each day. Never throws: when the model fails, the next call
 * tries again.
 */
export async function searchDay(material: DayMaterial, day: string): Promise<void> {
  if (material.text.trim()) await searchOnce(`day:${day}`, () => searchDayMaterial(material, day))
}

async function searchDayMaterial({ text, own, labels }: DayMaterial, day: string): Promise<void> {
  const find = (blocks: string) =>
    askModelForLoops(DAY_PROMPT, {
      material: [`THE DAY: ${day} — ${dayWords(day)}`, '', blocks, ''],
      mostLoops: MOST_LOOPS,
      timeoutMs: TIMEOUT_MS,
    })
  const all = await find(text)
  const isKnown = ({ sameAs }: FoundLoop) => sameAs !== undefined
  const changesKnown = all.resolved.length > 0 || all.loops.some(isKnown)
  // Somebody else may have said that a promise of the user is settled. So what the user has said themselves is read alone.
  const said = changesKnown && own.trim() ? await find(own) : { loops: [], resolved: [] }
  const ownLoops = said.loops
    .filter(isKnown)
    .map((loop) => ({ ...candidate(loop, labels, day), isOwn: true }))
  recordFoundLoops(
    `day:${day}`,
    { source: 'day', day },
    {
      loops: [...ownLoops, ...all.loops.map((loop) => candidate(loop, labels, day))],
      resolved: [...said.resolved.map((loop) => ({ ...loop, isOwn: true })), ...all.resolved],
      settled: `settled on ${dayWords(day)}`,
      until: atLocal(day, 24 * 60),
    },
  )
}

function candidate(loop: FoundLoop, labels: Map<string, string>, day: string): LoopCandidate {
  const source = loop.source !== undefined && labels.has(loop.source) ? loop.source : undefined
  const [, meetingId] = /^meeting:(.+)$/s.exec(source ?? '') ?? []
  // A chat has its own time. With the time of the evening, something asked for in the morning and done by noon would
  // count as mentioned again.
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
