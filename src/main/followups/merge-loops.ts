// Adds what was found to the list of loops. A matter that already has a loop doesn't get a second one, and a loop that
// was just closed doesn't come back at once.

import { randomInt } from 'node:crypto'
import { closedAt, REFUSED } from './close-loop.ts'
import {
  type EvidenceRow,
  type FollowUpLoop,
  isPromise,
  type LoopCandidate,
  type LoopLinks,
  MOST_PEOPLE,
} from './loop.ts'
import { isSameMatterAs, saysJust } from './same-matter.ts'

const DAY_MS = 24 * 60 * 60 * 1000
/** For how long after a loop was closed the same matter doesn't become a new loop. */
const DONE_HOLD_MS = 2 * DAY_MS
const DROPPED_HOLD_MS = 30 * DAY_MS

const KEPT_EVIDENCE = 4

export interface MergeResult {
  created: FollowUpLoop[]
  /** The loops to which a candidate was added. A loop is listed once for each of its candidates. */
  updated: FollowUpLoop[]
  /** How many candidates were ignored because of a closed loop. */
  skipped: number
}

/**
 * Adds the candidates to `loops`, which is changed in place. With `byEvidence`, candidates and loops are compared by
 * their source alone, not by their words. This is for mail: people write about different matters in the same words.
 * `isSameAs` decides otherwise whether two texts are about one matter.
 */
export function mergeLoops(
  loops: FollowUpLoop[],
  candidates: LoopCandidate[],
  now: number,
  { byEvidence = false, isSameAs = isSameMatterAs } = {},
): MergeResult {
  const result: MergeResult = { created: [], updated: [], skipped: 0 }
  const lines: LinesOfLoops = new Map()
  for (const candidate of candidates) {
    const isSame = byEvidence
      ? hasSource(candidate.evidence)
      : isAboutSameAs(candidate, lines, isSameAs(candidate.what))
    const open = loops.filter(({ status }) => status === 'open')
    const alike = open.filter(isSame)
    const known =
      (byEvidence ? undefined : namedLoop(open, candidate)) ??
      alike.find(({ what }) => saysJust(candidate.what)(what)) ??
      alike[0]
    if (known) {
      addToLoop(known, candidate, now)
      lines.set(known, candidate.action ?? lines.get(known))
      result.updated.push(known)
    } else if (loops.some((loop) => isSame(loop) && isStillSettled(loop, candidate.evidence, now))) {
      result.skipped++
    } else {
      const loop = newLoop(candidate, now)
      loops.push(loop)
      lines.set(loop, candidate.action)
      result.created.push(loop)
    }
  }
  return result
}

type LoopTest = (loop: FollowUpLoop) => boolean

/** From which numbered line of the searched text each loop comes. */
type LinesOfLoops = Map<FollowUpLoop, number | undefined>

function hasSource({ key }: EvidenceRow): LoopTest {
  return ({ evidence }) => evidence.some((row) => row.key === key)
}

function isAboutSameAs(
  { links, action }: LoopCandidate,
  lines: LinesOfLoops,
  isSameMatter: (what: string) => boolean,
): LoopTest {
  return (loop) => {
    const line = lines.get(loop)
    // Two lines of one text are two matters, although "Tom fixes the login bug" and "Tom fixes the export bug" are much
    // alike.
    const isOtherLine = line !== undefined && action !== undefined && line !== action
    return !isOtherLine && !areTwoTasks(loop.links, links) && isSameMatter(loop.what)
  }
}

/**
 * Whether these are links to two to-dos, or to two action items of one meeting. Those are two matters, however alike.
 */
function areTwoTasks(one: LoopLinks = {}, other: LoopLinks = {}): boolean {
  const differ = (key: 'todoId' | 'actionKey') => one[key] && other[key] && one[key] !== other[key]
  return Boolean(differ('todoId') || (one.meetingId === other.meetingId && differ('actionKey')))
}

/** Returns the loop to which a candidate is linked, or which the model has named for it. */
function namedLoop(open: FollowUpLoop[], { links = {}, sameAs }: LoopCandidate): FollowUpLoop | undefined {
  const { meetingId, actionKey, todoId } = links
  return (
    open.find(
      (loop) => actionKey && loop.links?.actionKey === actionKey && loop.links.meetingId === meetingId,
    ) ??
    open.find((loop) => todoId && loop.links?.todoId === todoId) ??
    open.find((loop) => loop.id === sameAs)
  )
}

function addToLoop(loop: FollowUpLoop, candidate: LoopCandidate, now: number): void {
  const isOutdated = candidate.evidence.at < lastMentionedAt(loop)
  const source = loop.evidence.find(({ key }) => key === candidate.evidence.key)
  // When the same source is searched again, the loop doesn't count as updated.
  if (source) source.at = Math.max(source.at, candidate.evidence.at)
  else {
    const evidence = [...loop.evidence, candidate.evidence]
    // Of many sources, the first is kept too, since the user is told where a loop came from.
    loop.evidence = evidence.filter((_, at) => at === 0 || at > evidence.length - KEPT_EVIDENCE)
    loop.updatedAt = now
  }
  if (!isOutdated || !loop.due) updateDate(loop, candidate, now)
  if (candidate.who.length > 0) {
    loop.who = [...new Set([...(loop.who ?? []), ...candidate.who])].slice(0, MOST_PEOPLE)
  }
  if (candidate.stakes > loop.stakes) loop.stakes = candidate.stakes
  loop.confidence = Math.max(loop.confidence, candidate.confidence)
  if (candidate.origin === 'explicit') loop.origin = 'explicit'
  if (candidate.links) loop.links = joinLinks(loop.links, candidate.links)
}

/**
 * Returns when a loop was last mentioned. This needn't be in the last source, since meetings can be searched in any
 * order.
 */
export function lastMentionedAt({ evidence }: FollowUpLoop): number {
  return Math.max(...evidence.map(({ at }) => at))
}

/**
 * Takes over the candidate's date, but never replaces a date that somebody named with one that a model worked out. If
 * only hearsay gives a promise of the user another date, the user is asked.
 */
function updateDate(loop: FollowUpLoop, candidate: LoopCandidate, now: number): void {
  const { due, dueTime, dueSource = 'stated', evidence, isHearsay } = candidate
  if (!due || (loop.due && loop.dueSource === 'stated' && dueSource !== 'stated')) return
  if (isHearsay && isPromise(loop) && due !== loop.due) {
    loop.hearsay = { what: `due on ${due} according to ${evidence.label}`, at: now }
    return
  }
  // A loop that is due on Friday at ten keeps its time when somebody only says "on Friday".
  const time = dueTime ?? (due === loop.due ? loop.dueTime : undefined)
  loop.due = due
  loop.dueSource = dueSource
  if (time) loop.dueTime = time
  else delete loop.dueTime
}

function joinLinks(own: LoopLinks = {}, added: LoopLinks): LoopLinks {
  const joined = { ...added, ...own }
  // The key of an action item is only valid together with its meeting.
  if (added.actionKey && !own.actionKey) joined.meetingId = added.meetingId
  return joined
}

/** Sources that get new content under the same key. All others say the same thing whenever they are searched. */
const GROWING_SOURCE = /^(?:mail|chat):/

/** Whether a closed loop keeps this new mention of its matter from opening a new loop. */
function isStillSettled(loop: FollowUpLoop, mention: EvidenceRow, now: number): boolean {
  // The user has just written a to-do, so they want it, even if they closed a loop about it before.
  if (loop.status === 'open' || mention.key.startsWith('todo:')) return false
  if (now - closedAt(loop) >= (loop.status === 'done' ? DONE_HOLD_MS : DROPPED_HOLD_MS)) return false
  // Who has only taken a note off the pad may promise the same again next week.
  if (loop.closedWhy === REFUSED) return true
  const isKnown = !GROWING_SOURCE.test(mention.key) && hasSource(mention)(loop)
  return isKnown || mention.at <= closedAt(loop)
}

function newLoop(candidate: LoopCandidate, now: number): FollowUpLoop {
  const { what, kind, who, due, dueSource = 'stated', dueTime, origin, stakes, confidence, links } = candidate
  return {
    id: newLoopId(),
    what,
    kind,
    ...(who.length > 0 && { who }),
    ...(due && { due, dueSource }),
    ...(due && dueTime && { dueTime }),
    origin,
    stakes,
    confidence,
    evidence: [candidate.evidence],
    status: 'open',
    createdAt: now,
    updatedAt: now,
    raises: [],
    ...(links && { links }),
  }
}

/**
 * Ids have only letters, so that they can be used in chat buttons, prompts and regular expressions without escaping.
 */
function newLoopId(): string {
  return Array.from({ length: 8 }, () => String.fromCharCode(97 + randomInt(26))).join('')
}
