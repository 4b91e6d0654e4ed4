// Has a model search a text, such as the notes of a meeting, for open loops. Each text is searched once; when the model
// fails, the text can be searched again later.

import { dayWords } from '../../../shared/dates/day-labels.ts'
import { localDateStamp } from '../../../shared/text.ts'
import { containsThing, thingsIn } from '../../../shared/words/particulars.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { modelFailure } from '../../gateway/model-failure.ts'
import { assistJson } from '../../gateway/models.ts'
import { closeLoop } from '../close-loop.ts'
import { withoutMail } from '../from-mail.ts'
import { changeLedger, readLedger } from '../ledger.ts'
import type { FollowUpLoop, FoundLoop, LoopCandidate, ResolvedLoop } from '../loop.ts'
import { lastMentionedAt, mergeLoops } from '../merge-loops.ts'
import { followUpMode } from '../mode.ts'
import { mayBeAbout, saysJust, subjectsOf } from '../same-matter.ts'
import { readFoundLoops } from './read-reply.ts'

const MOST_LISTED = 40

const inFlight = new Set<string>()

/** `key` names the text: the id of a meeting, or "day:<date>". */
export function wasSearched(key: string): boolean {
  return readLedger().mined[key] !== undefined
}

/** Runs the search, unless this text was already searched or is being searched now. Errors are only logged. */
export async function searchOnce(key: string, search: () => Promise<void>): Promise<void> {
  if (followUpMode() === 'off' || inFlight.has(key) || wasSearched(key)) return
  inFlight.add(key)
  try {
    await search()
  } catch (error) {
    // The whole message of the error is not logged, since it can quote the text.
    console.warn(`[followUps] ${key}: could not be read for follow-ups (${modelFailure(error)})`)
  } finally {
    inFlight.delete(key)
  }
}

interface Found {
  loops: FoundLoop[]
  resolved: ResolvedLoop[]
}

interface Question {
  /** The lines of the text. Today's date and the open loops are added to them. */
  material: string[]
  /** What was said, by its source, if the material also lists what is open. */
  told?: Map<string, { text: string }>
  mostLoops: number
  timeoutMs: number
  purpose?: string
}

/** Returns the loops that a model finds in a text. Throws when the model fails or its reply has no list. */
export async function askModelForLoops(
  prompt: string,
  { material, told, mostLoops, ...options }: Question,
): Promise<Found> {
  const today = localDateStamp()
  const lines = [todayLine(), ...material, 'OPEN LOOPS:', openLoops()]
  const answer = await assistJson(
    [
      { role: 'system', content: prompt },
      { role: 'user', content: lines.join('\n') },
    ],
    { ...options, fast: true },
  )
  if (!Array.isArray(answer.loops) && !Array.isArray(answer.resolved)) throw new Error('no list of loops')
  const { loops, resolved } = readFoundLoops(answer, { max: mostLoops, today })
  const said = told ?? new Map([['', { text: material.join('\n') }]])
  const known = readLedger().loops
  const isSpokenOf = ({ what, evidence }: FollowUpLoop) => {
    // The text that has opened a matter doesn't settle it.
    const others = [...said].filter(([source]) => !evidence.some(({ key }) => key === source))
    return isNamedIn(what, others.map(([, { text }]) => text).join('\n'))
  }
  // A model may take two matters for one, or the date of one for that of the other.
  const checked = (found: FoundLoop): FoundLoop => {
    const { sameAs, ...loop } = found
    const same = known.find(({ id, what }) => (sameAs ? id === sameAs : saysJust(what)(loop.what)))
    if (!same) return found
    if (!mayBeAbout({ what: same.what }, loop.what)) return loop
    return isSpokenOf(same) ? found : { ...found, due: undefined }
  }
  return {
    loops: loops.map(checked),
    resolved: resolved.filter(({ id }) => known.some((loop) => loop.id === id && isSpokenOf(loop))),
  }
}

/**
 * A text closes a matter, or gives it another date, only if it names half of its people and things, with somebody among them. Otherwise "all
 * your tasks are done" would close everything, and who speaks of a price would close "Tell Ben the price".
 */
function isNamedIn(what: string, text: string): boolean {
  const [part, things] = [partNamed(what, text), thingsIn(what, { people: false })]
  const people = subjectsOf(what).filter((one) => !things.includes(one))
  return part > 0.5 || (part === 0.5 && (people.length === 0 || people.some(containsThing(text))))
}

/** The part of a matter's people and things that a text names, from 0 to 1. */
export function partNamed(what: string, text: string): number {
  const things = subjectsOf(what)
  return things.length === 0 ? 1 : things.filter(containsThing(text)).length / things.length
}

export function todayLine(): string {
  const today = localDateStamp()
  return `TODAY: ${today} — ${dayWords(today)}`
}

/**
 * Lists the open loops for a model, the latest first. Those from mail are left out: a stranger's order in one of them could make the
 * model close the others, or overlook new ones.
 */
export function openLoops(): string {
  const open = withoutMail(readLedger().loops).filter(({ status }) => status === 'open')
  const newest = open.sort((a, b) => b.updatedAt - a.updatedAt).slice(0, MOST_LISTED)
  return newest.map(listed).join('\n') || '(none)'
}

function listed({ id, kind, what, due, who = [] }: FollowUpLoop): string {
  return `- [${id}] ${kind}: ${what}${due ? ` (due ${due})` : ''}${who.length > 0 ? ` — ${who.join(', ')}` : ''}`
}

/**
 * Records that a text was searched, and stores what was found. `settled` is the reason for closing a loop when the
 * model gives none. `until` is the time that the text is from: it can't close loops that were mentioned later.
 */
export function recordFoundLoops(
  key: string,
  source: { source: 'meeting'; meeting: string } | { source: 'day'; day: string },
  found: { loops: LoopCandidate[]; resolved: ResolvedLoop[]; settled: string; until: number },
): void {
  // The user has switched follow-ups off while the model was thinking.
  if (followUpMode() === 'off') return
  const { created, updated, skipped, closed } = changeLedger(({ loops, mined }) => {
    const now = Date.now()
    const merged = mergeLoops(loops, found.loops, now)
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

/** Closes the open loops that are done according to the text, and returns what they were about. */
function closeResolved(
  loops: FollowUpLoop[],
  { resolved, settled, until }: { resolved: ResolvedLoop[]; settled: string; until: number },
): string[] {
  return resolved.flatMap(({ id, why }) => {
    const loop = loops.find((other) => other.id === id && other.status === 'open')
    // The loop was mentioned again after the text was written, so it may not be done.
    if (!loop || lastMentionedAt(loop) > until) return []
    closeLoop(loop, 'done', why || settled)
    return loop.what
  })
}
