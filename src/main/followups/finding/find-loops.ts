// Has a model search one piece of the user's day for open loops. Each piece is searched once; one that no model has read
// stays to be searched.

import { dayWords } from '../../../shared/dates/day-labels.ts'
import { modelFailure } from '../../../shared/model-failure.ts'
import { errMsg, localDateStamp } from '../../../shared/text.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { assistJson } from '../../gateway/models.ts'
import { closeLoop } from '../close-loop.ts'
import { changeLedger, readLedger } from '../ledger.ts'
import type { FollowUpLoop, LoopCandidate, MinedLoop, ResolvedLoop } from '../loop.ts'
import { mergeMined, newestWord } from '../merge-loops.ts'
import { followUpMode } from '../mode.ts'
import { parseMined } from './parse-answer.ts'

const MOST_LISTED = 40

const inFlight = new Set<string>()

export function wasSearched(key: string): boolean {
  return readLedger().mined[key] !== undefined
}

/** Never fails; a piece that is being searched is not searched a second time. */
export async function searchOnce(key: string, search: () => Promise<void>): Promise<void> {
  if (followUpMode() === 'off' || inFlight.has(key) || wasSearched(key)) return
  inFlight.add(key)
  try {
    await search()
  } catch (error) {
    // The message of a failed call can quote what the model was asked.
    console.warn(`[followUps] ${key}: could not be read for follow-ups (${modelFailure(errMsg(error))})`)
  } finally {
    inFlight.delete(key)
  }
}

interface Found {
  loops: MinedLoop[]
  resolved: ResolvedLoop[]
}

interface Question {
  /** The material, line by line; today's date and the open loops are put around it. */
  material: string[]
  mostLoops: number
  timeoutMs: number
  purpose?: string
}

/** Throws when there is no answer, or one that is none. */
export async function askForLoops(
  prompt: string,
  { material, mostLoops, ...options }: Question,
): Promise<Found> {
  const today = localDateStamp()
  const lines = [`TODAY: ${today} — ${dayWords(today)}`, ...material, 'OPEN LOOPS:', openLoops()]
  const answer = await assistJson(
    [
      { role: 'system', content: prompt },
      { role: 'user', content: lines.join('\n') },
    ],
    { ...options, fast: true },
  )
  if (!Array.isArray(answer.loops) && !Array.isArray(answer.resolved)) throw new Error('no list of loops')
  return parseMined(answer, { max: mostLoops, today })
}

function openLoops(): string {
  const open = readLedger().loops.filter(({ status }) => status === 'open')
  const newest = open.sort((a, b) => b.updatedAt - a.updatedAt).slice(0, MOST_LISTED)
  return newest.map(listed).join('\n') || '(none)'
}

function listed({ id, kind, what, due, who = [] }: FollowUpLoop): string {
  return `- [${id}] ${kind}: ${what}${due ? ` (due ${due})` : ''}${who.length > 0 ? ` — ${who.join(', ')}` : ''}`
}

/**
 * Notes that a piece was searched, with what was found. `settled` is why a loop closed, unless the model says it; `until` is
 * the moment up to which the piece knows of anything.
 */
export function keepFound(
  key: string,
  source: { source: 'meeting'; meeting: string } | { source: 'day'; day: string },
  found: { loops: LoopCandidate[]; resolved: ResolvedLoop[]; settled: string; until: number },
): void {
  // Switched off while the model read.
  if (followUpMode() === 'off') return
  const { created, updated, skipped, closed } = changeLedger(({ loops, mined }) => {
    const now = Date.now()
    const merged = mergeMined(loops, found.loops, now)
    mined[key] = now
    return {
      created: merged.created.map(({ what }) => what),
      updated: merged.updated.length,
      skipped: merged.skipped,
      closed: closeResolved(loops, found),
    }
  })
  console.log(`[followUps] ${key}: +${created.length} new, ${updated} updated, ${closed.length} closed`)
  logDecision('follow-ups', { kind: 'mined', ...source, created, updated, skipped, closed })
}

/** Closes the listed loops that are settled, and answers what they were about. */
function closeResolved(
  loops: FollowUpLoop[],
  { resolved, settled, until }: { resolved: ResolvedLoop[]; settled: string; until: number },
): string[] {
  return resolved.flatMap(({ id, why }) => {
    const loop = loops.find((other) => other.id === id && other.status === 'open')
    // What has come up again since is not settled.
    if (!loop || newestWord(loop) > until) return []
    closeLoop(loop, 'done', why || settled)
    return loop.what
  })
}
