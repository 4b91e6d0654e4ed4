// Finds the open loops in everything that the user said and wrote on one day.

import { dayWords, shortDate } from '../../../shared/dates/day-labels.ts'
import { atLocal } from '../../../shared/dates/days.ts'
import { withoutDates } from '../../../shared/words/particulars.ts'
import type { FoundLoop, LoopCandidate } from '../loop.ts'
import { DAY_PROMPT } from './prompts.ts'
import { askModelForLoops, partNamed, recordFoundLoops, searchOnce } from './search-text.ts'

const TIMEOUT_MS = 45_000
const MOST_LOOPS = 4
/** When the time of something isn't known, it counts as said at six in the evening. */
const EVENING_MINUTES = 18 * 60

export interface DayMaterial {
  /** Consists of blocks, each with its "[key]" as a heading. */
  text: string
  /** The name of each block for people, and all of its text, by its key. */
  sources: Map<string, { label: string; text: string }>
}

/**
 * Adds the open loops of a day to the ledger, once for each day. Never throws: when the model fails, the next call
 * tries again.
 */
export async function searchDay(material: DayMaterial, day: string): Promise<void> {
  if (material.text.trim()) await searchOnce(`day:${day}`, () => searchDayMaterial(material, day))
}

async function searchDayMaterial(material: DayMaterial, day: string): Promise<void> {
  const { loops, resolved } = await askModelForLoops(DAY_PROMPT, {
    told: material.sources,
    material: [`THE DAY: ${day} — ${dayWords(day)}`, '', material.text, ''],
    mostLoops: MOST_LOOPS,
    timeoutMs: TIMEOUT_MS,
  })
  recordFoundLoops(
    `day:${day}`,
    { source: 'day', day },
    {
      loops: loops
        .filter((loop) => !isOnlyInvited(loop, material.text))
        .map((loop) => candidate(loop, material, day)),
      resolved,
      settled: `settled on ${dayWords(day)}`,
      until: atLocal(day, 24 * 60),
    },
  )
}

const ACCOUNT = /(?:\d[ .-]?){5,}\d/g
const CALENDAR = /^## NEXT-DAY CALENDAR\n[\s\S]*?(?=\n\n## |$)/m

/** Anybody can send an invitation. The user may have to prepare for it, but it promises nothing in their name. */
function isOnlyInvited({ kind, what }: FoundLoop, text: string): boolean {
  const [invited = ''] = CALENDAR.exec(text) ?? []
  const told = text.replace(invited, '')
  // An invitation may well name a customer of whom the user has spoken, beside an account that nobody knows.
  const accounts = withoutDates(what).match(ACCOUNT) ?? []
  if (accounts.some((account) => invited.includes(account) && !told.includes(account))) return true
  return kind !== 'prep' && partNamed(what, invited) > 0 && partNamed(what, told) === 0
}

function candidate(loop: FoundLoop, { text, sources }: DayMaterial, day: string): LoopCandidate {
  const isKnown = loop.source !== undefined && sources.has(loop.source)
  const source = isKnown && !isQuotedFromElsewhere(loop, text) ? loop.source : undefined
  const [, meetingId] = /^meeting:(.+)$/s.exec(source ?? '') ?? []
  // A chat has its own time. With the time of the evening, something asked for in the morning and done by noon would
  // count as mentioned again.
  const [, askedAt] = /^chat:(\d+)$/.exec(source ?? '') ?? []
  return {
    ...loop,
    evidence: {
      key: source ?? `day:${day}`,
      label: sources.get(source ?? '')?.label || `what you said on ${shortDate(atLocal(day))}`,
      ...(loop.quote && { quote: loop.quote }),
      at: askedAt ? Number(askedAt) : Math.min(Date.now(), atLocal(day, EVENING_MINUTES)),
    },
    ...(meetingId && { links: { meetingId } }),
  }
}

/** Some models name the block above the one that they quote. The loop would then outlive its real source. */
function isQuotedFromElsewhere({ source, quote = '' }: FoundLoop, text: string): boolean {
  const start = text.indexOf(`[${source}]`)
  const [own = ''] = text.slice(Math.max(start, 0)).split(/\n(?=\[|## )/, 1)
  return text.includes(quote) && !own.includes(quote)
}
