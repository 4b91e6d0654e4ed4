// When the lines of a transcript were spoken, counted from the beginning of the meeting.

import { anchorSeconds, momentLabel } from '../../src/shared/meetings/moments.ts'

/** Returns the time at which a segment begins: "00:02" for "00:02 – 00:09". */
export function segmentStart(segTime = ''): string {
  return segTime.split(/[–-]/)[0]!.trim()
}

/** Returns the beginning of a segment as people read it, such as "00:02"; empty if the segment has no time. */
export function startLabel(segTime: string | undefined): string {
  const seconds = anchorSeconds(segmentStart(segTime))
  return Number.isNaN(seconds) ? '' : momentLabel(seconds)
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
