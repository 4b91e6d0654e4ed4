// When the lines of a transcript were spoken. Their times are counted from the beginning of the meeting.

import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { anchorSeconds, momentLabel } from '../../src/shared/meetings/moments.ts'
import { pad2 } from '../../src/shared/two-digits.ts'

/** Returns the time at which a segment begins: "00:02" for "00:02 – 00:09". */
export function segmentStart(segTime = ''): string {
  return segTime.split(/[–-]/)[0]!.trim()
}

/** Returns the beginning of a segment as people read it, such as "00:02"; empty if the segment has no time. */
export function startLabel(segTime: string | undefined): string {
  const seconds = anchorSeconds(segmentStart(segTime))
  return Number.isNaN(seconds) ? '' : momentLabel(seconds)
}

/**
 * Returns the time of day at which a segment begins, such as "14:05", for a meeting that is still running: there, the user has the
 * clock in mind. Empty if it isn't known when the meeting began.
 */
export function segmentClockTime(startedAt = '', segTime = '', withSeconds = false): string {
  const start = Date.parse(startedAt)
  if (Number.isNaN(start)) return ''
  const at = new Date(start + 1000 * (anchorSeconds(segmentStart(segTime)) || 0))
  return timeOfDay(at) + (withSeconds ? `:${pad2(at.getSeconds())}` : '')
}

const ROUNDING_SECONDS = 0.5

/** Returns the index of the segment that was being spoken at a time such as "12:03"; -1 if there is none. */
export function segmentIndexAt(segments: readonly { time?: string }[], anchor: string): number {
  const sought = anchorSeconds(anchor) + ROUNDING_SECONDS
  let current = -1
  for (const [index, { time }] of segments.entries()) {
    const start = anchorSeconds(segmentStart(time))
    if (start > sought) break
    // The start of a segment without a time is NaN, for which both comparisons are false: the segment is skipped.
    if (start <= sought) current = index
  }
  return current
}
