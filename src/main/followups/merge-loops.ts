// Puts what was found into the list of loops, without a second loop for a matter that is already there and without
// bringing back at once what has just been closed.

import { randomInt } from 'node:crypto'
import { closedAt } from './close-loop.ts'
import {
  type EvidenceRow,
  type FollowUpLoop,
  type LoopCandidate,
  type LoopLinks,
  MOST_PEOPLE,
} from './loop.ts'
import { sameMatter } from './same-matter.ts'

const DAY_MS = 24 * 60 * 60 * 1000
/** How long a closed loop keeps the same matter out. */
const DONE_HOLD_MS = 2 * DAY_MS
const DROPPED_HOLD_MS = 30 * DAY_MS

const KEPT_EVIDENCE = 4

export interface MergeResult {
  created: FollowUpLoop[]
  /** What took something in, as often as it did. */
  updated: FollowUpLoop[]
  /** How many candidates a closed loop kept out. */
  skipped: number
}

/**
 * Changes `loops` in place. Threads of mail are told apart by their key alone (`byEvidence`): people write about many
 * matters in the same words, and a thread's matter is its own.
 */
export function mergeMined(
  loops: FollowUpLoop[],
  mined: LoopCandidate[],
  now: number,
  { byEvidence = false } = {},
): MergeResult {
  const result: MergeResult = { created: [], updated: [], skipped: 0 }
  const lines: LinesOfLoops = new Map()
  for (const candidate of mined) {
    const isSame = byEvidence ? citesSource(candidate.evidence) : saysSameAs(candidate, lines)
    const open = loops.filter(({ status }) => status === 'open')
    const known = (byEvidence ? undefined : namedLoop(open, candidate)) ?? open.find(isSame)
    if (known) {
      takeIn(known, candidate, now)
      lines.set(known, candidate.action ?? lines.get(known))
      result.updated.push(known)
    } else if (loops.some((loop) => isSame(loop) && keepsOut(loop, candidate.evidence, now))) {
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

/** Which of the numbered lines of the text that is being read a loop stands for. */
type LinesOfLoops = Map<FollowUpLoop, number | undefined>

function citesSource({ key }: EvidenceRow): LoopTest {
  return ({ evidence }) => evidence.some((row) => row.key === key)
}

function saysSameAs({ what, links, action }: LoopCandidate, lines: LinesOfLoops): LoopTest {
  const isSameMatter = sameMatter(what)
  return (loop) => {
    const line = lines.get(loop)
    // "Tom fixes the login bug" and "Tom fixes the export bug" share most of their words.
    const isOtherLine = line !== undefined && action !== undefined && line !== action
    return !isOtherLine && !areTwoTasks(loop.links, links) && isSameMatter(loop.what)
  }
}

/** Two to-dos, or two action items of a meeting, are two matters, however alike. */
function areTwoTasks(one: LoopLinks = {}, other: LoopLinks = {}): boolean {
  const differ = (key: 'todoId' | 'actionKey') => one[key] && other[key] && one[key] !== other[key]
  return Boolean(differ('todoId') || (one.meetingId === other.meetingId && differ('actionKey')))
}

/** The loop that a candidate names, rather than resembles. */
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

function takeIn(loop: FollowUpLoop, candidate: LoopCandidate, now: number): void {
  const isOutdated = candidate.evidence.at < newestWord(loop)
  // Reading a source again is no news, so the loop stays as old as it is.
  if (!citesSource(candidate.evidence)(loop)) {
    const evidence = [...loop.evidence, candidate.evidence]
    // The first tells where the loop came from.
    loop.evidence = evidence.filter((_, at) => at === 0 || at > evidence.length - KEPT_EVIDENCE)
    loop.updatedAt = now
  }
  if (!isOutdated || !loop.due) takeDate(loop, candidate)
  if (candidate.who.length > 0) {
    loop.who = [...new Set([...(loop.who ?? []), ...candidate.who])].slice(0, MOST_PEOPLE)
  }
  if (candidate.stakes > loop.stakes) loop.stakes = candidate.stakes
  loop.confidence = Math.max(loop.confidence, candidate.confidence)
  if (candidate.origin === 'explicit') loop.origin = 'explicit'
  if (candidate.links) loop.links = joinLinks(loop.links, candidate.links)
}

/** When it was last spoken of. Meetings are not always read in their order. */
export function newestWord({ evidence }: FollowUpLoop): number {
  return Math.max(...evidence.map(({ at }) => at))
}

/** A date that somebody named is never replaced by one that was worked out. */
function takeDate(loop: FollowUpLoop, { due, dueTime, dueSource = 'stated' }: LoopCandidate): void {
  if (!due || (loop.due && loop.dueSource === 'stated' && dueSource !== 'stated')) return
  // "Due on Friday" takes nothing from "due on Friday at ten".
  const time = dueTime ?? (due === loop.due ? loop.dueTime : undefined)
  loop.due = due
  loop.dueSource = dueSource
  if (time) loop.dueTime = time
  else delete loop.dueTime
}

function joinLinks(own: LoopLinks = {}, added: LoopLinks): LoopLinks {
  const joined = { ...added, ...own }
  // The key of an action item means nothing in another meeting.
  if (added.actionKey && !own.actionKey) joined.meetingId = added.meetingId
  return joined
}

/** A thread of mail and a day's chat go on under the same key; any other source says the same as before. */
const GOES_ON = /^(?:mail|chat):/

function keepsOut(loop: FollowUpLoop, news: EvidenceRow, now: number): boolean {
  // What the user has on the Home pad is wanted, whatever became of the matter before.
  if (loop.status === 'open' || news.key.startsWith('todo:')) return false
  if (now - closedAt(loop) >= (loop.status === 'done' ? DONE_HOLD_MS : DROPPED_HOLD_MS)) return false
  // The user asked not to hear of it again.
  if (loop.status === 'dropped') return true
  const isHeard = !GOES_ON.test(news.key) && citesSource(news)(loop)
  return isHeard || news.at <= closedAt(loop)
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

/** Letters alone, so that an id stands safely in a chip, a prompt and a pattern. */
function newLoopId(): string {
  return Array.from({ length: 8 }, () => String.fromCharCode(97 + randomInt(26))).join('')
}
