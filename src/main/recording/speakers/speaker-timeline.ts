// Whom the meeting application marked as speaking, and when. Each mark holds until the next one; times are milliseconds
// since the epoch.

import { anchorSeconds } from '../../../shared/meetings/summary-anchors.ts'

export interface SpeakerMark {
  at: number
  /** Empty while nobody is marked. */
  names: string[]
  /** Somebody was marked, or the meeting's window was in sight: then "nobody" means nobody. */
  isSeen: boolean
}

export interface Span {
  start: number
  end: number
}

/** The marks by their times. */
type Timeline = readonly SpeakerMark[]
type IsName = (name: string) => boolean

const MAX_MARKS = 50_000
const KEPT_MARKS = 25_000

/** A name counts for words during which it was marked for so much of them. */
const MIN_SHARE = 0.3
const MIN_MS = 300
const SHORT_MS = 3000
/** How lately somebody must have been marked for silence to say something. */
const MARKER_RECENCY_MS = 3 * 60_000
/** Marks of the last moment may still be on their way. */
const SETTLE_MS = 1500

export function addMark(marks: SpeakerMark[], mark: SpeakerMark): void {
  // The clock was set back: what comes later by the old one would hide all that follows.
  while (marks.length > 0 && marks.at(-1)!.at > mark.at) marks.pop()
  marks.push(mark)
  if (marks.length > MAX_MARKS) marks.splice(0, marks.length - KEPT_MARKS)
}

/** When a line of the transcript was said whose times are, for example, "00:05 – 00:12"; null where that isn't known. */
export function spanOf(time: string, startedAt: number): Span | null {
  const [start, end, ...more] = time.split(/[-–]/).map((clock) => secondsOf(clock.trim()))
  if (more.length > 0 || start === undefined || end === undefined) return null
  const span = { start: startedAt + start * 1000, end: startedAt + end * 1000 }
  // Also leaves out what is no time.
  return span.start <= span.end ? span : null
}

function secondsOf(clock: string): number {
  return /^\d{1,4}(?::\d{1,2}){1,2}$/.test(clock) ? anchorSeconds(clock) : Number.NaN
}

/** Who was marked for most of the time, if for enough of it. Names that are `leftOut` don't count. */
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
 * Applications go on marking whoever spoke last for a moment, which may be all of a short reply. When another mark begins
 * in it, nobody can tell whose it is.
 */
export function isLeftOver(marks: Timeline, span: Span, name: string, leftOut: IsName): boolean {
  if (span.end - span.start > SHORT_MS) return false
  const [first, ...later] = during(marks, span)
  if (!first || first.at >= span.start || !first.names.includes(name)) return false
  // The other mark may still be on its way, and a name that was given stays.
  if (Date.now() - span.end < SETTLE_MS) return true
  return later.some(({ names }) => names.some((other) => !first.names.includes(other) && !leftOut(other)))
}

/** True only when the application would have marked somebody else: then the user spoke, whose own tile it may not mark. */
export function isNobodyMarked(marks: Timeline, span: Span): boolean {
  return isKnown(marks, span) && wasMarkedLately(marks, span) && areAllMarked(marks, span, () => false)
}

/** True only when nobody but the names of `isUser` was marked. */
export function isNobodyElseMarked(marks: Timeline, span: Span, isUser: IsName): boolean {
  return isKnown(marks, span) && areAllMarked(marks, span, isUser)
}

/** Whether the meeting's window was in sight at any moment of the span. */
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

/** The marks that held during the span, each with how long it did. */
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

/** The last mark that began at this time or before, else -1. */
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
