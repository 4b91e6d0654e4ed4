// Knows whom the meeting application marked as speaking, and when. Each mark holds until the next one. Times are
// milliseconds since the epoch.

import { anchorSeconds } from '../../../shared/meetings/moments.ts'

export interface SpeakerMark {
  at: number
  /** Empty while nobody is marked. */
  names: string[]
  /** False when the meeting's window was out of sight, so that nobody can tell whether somebody spoke. */
  isSeen: boolean
}

export interface Span {
  start: number
  end: number
}

/** The marks in the order of their times. */
type Timeline = readonly SpeakerMark[]
type IsName = (name: string) => boolean

const MAX_MARKS = 50_000
const KEPT_MARKS = 25_000

/** A line gets the name of somebody who was marked for at least this share of it, and for at least this long. */
const MIN_SHARE = 0.3
const MIN_MS = 300
const SHORT_MS = 3000
/** That nobody is marked means something only when somebody was marked within this time before. */
const MARKER_RECENCY_MS = 3 * 60_000
/** Marks arrive with a delay, so those of the last moment may still be missing. */
const SETTLE_MS = 1500

export function addMark(marks: SpeakerMark[], mark: SpeakerMark): void {
  // After the clock was set back, marks with later times would hide all the new ones.
  while (marks.length > 0 && marks.at(-1)!.at > mark.at) marks.pop()
  marks.push(mark)
  if (marks.length > MAX_MARKS) marks.splice(0, marks.length - KEPT_MARKS)
}

/**
 * Returns when a line of the transcript was said, whose time is written such as "00:05 – 00:12". Returns null when that
 * can't be read.
 */
export function spanOf(time: string, startedAt: number): Span | null {
  const [start, end, ...more] = time.split(/[-–]/).map((clock) => secondsOf(clock.trim()))
  if (more.length > 0 || start === undefined || end === undefined) return null
  const span = { start: startedAt + start * 1000, end: startedAt + end * 1000 }
  // Also false when one of the times is not a number.
  return span.start <= span.end ? span : null
}

function secondsOf(clock: string): number {
  return /^\d{1,4}(?::\d{1,2}){1,2}$/.test(clock) ? anchorSeconds(clock) : Number.NaN
}

/**
 * Returns who was marked for most of the time, or null when nobody was marked for long enough. Names for which
 * `leftOut` returns true don't count.
 */
export function markedSpeaker(marks: Timeline, span: Span, leftOut: IsName = () => false): string | null {
  const totals = new Map<string, number>()
  for (const { names, ms } of during(marks, span)) {
    for (const name of names) if (!leftOut(name)) totals.set(name, (totals.get(name) ?? 0) + ms)
  }
  let best: string | null = null
  let bestMs = 0
  for (const [name, ms] of totals) if (ms > bestMs) [best, bestMs] = [name, ms]
  return bestMs >= Math.max(MIN_SHARE * (span.end - span.start), MIN_MS) ? best : null
}

/**
 * Whether a mark may belong to the line before. Applications go on marking somebody for a moment after they have
 * spoken, and that may last as long as a short reply. When another mark begins during the reply, nobody can tell whose
 * it is.
 */
export function isLeftOverMark(marks: Timeline, span: Span, name: string, leftOut: IsName): boolean {
  if (span.end - span.start > SHORT_MS) return false
  const [first, ...later] = during(marks, span)
  if (!first || first.at >= span.start || !first.names.includes(name)) return false
  // The next mark may still be on its way, and a name can't be changed once it is given.
  if (Date.now() - span.end < SETTLE_MS) return true
  return later.some(({ names }) => names.some((other) => !first.names.includes(other) && !leftOut(other)))
}

/**
 * Returns true when nobody was marked though the marks are working. Then the user spoke, since some applications don't
 * mark the user's own tile.
 */
export function isNobodyMarked(marks: Timeline, span: Span): boolean {
  return isKnown(marks, span) && wasMarkedLately(marks, span) && areAllMarked(marks, span, () => false)
}

/** Returns true when nobody but the user was marked. `isUser` knows the names of the user. */
export function isNobodyElseMarked(marks: Timeline, span: Span, isUser: IsName): boolean {
  return isKnown(marks, span) && areAllMarked(marks, span, isUser)
}

/** Whether the meeting's window was in sight at any moment of this time. */
export function isWindowSeen(marks: Timeline, span: Span): boolean {
  return during(marks, span).some(({ isSeen }) => isSeen)
}

function areAllMarked(marks: Timeline, span: Span, isMeant: IsName): boolean {
  return during(marks, span).every(({ names }) => names.every(isMeant))
}

/** Whether the marks cover the whole span. */
function isKnown(marks: Timeline, { start, end }: Span): boolean {
  if (marks.length === 0 || marks[0]!.at > start || start >= end) return false
  return Date.now() - end >= SETTLE_MS && during(marks, { start, end }).every(({ isSeen }) => isSeen)
}

function wasMarkedLately(marks: Timeline, { start }: Span): boolean {
  for (let i = lastBefore(marks, start); i >= 0 && marks[i]!.at >= start - MARKER_RECENCY_MS; i--) {
    if (marks[i]!.names.length > 0) return true
  }
  return false
}

/** Returns the marks that held during this time, each with how long it did. */
function during(marks: Timeline, { start, end }: Span): (SpeakerMark & { ms: number })[] {
  const found: (SpeakerMark & { ms: number })[] = []
  for (let i = Math.max(0, lastBefore(marks, start)); i < marks.length && marks[i]!.at < end; i++) {
    const mark = marks[i]!
    const until = marks[i + 1]?.at ?? Date.now()
    const ms = Math.min(until, end) - Math.max(mark.at, start)
    if (ms > 0) found.push({ ...mark, ms })
  }
  return found
}

/** Returns the position of the last mark that began at this time or before, or -1. */
function lastBefore(marks: Timeline, at: number): number {
  let low = 0
  let high = marks.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (marks[middle]!.at <= at) low = middle + 1
    else high = middle
  }
  return low - 1
}
