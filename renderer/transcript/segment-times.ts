// Where the lines of a transcript stand in their meeting.

import { momentLabel } from '../../src/shared/dates/day-labels.ts'
import { anchorSeconds } from '../../src/shared/meetings/summary-anchors.ts'

/** The beginning of a segment's place in the meeting: "00:02" of "00:02 – 00:09". */
export function segmentStart(segTime = ''): string {
  return segTime.split(/[–-]/)[0]!.trim()
}

/** When a segment began, as people read it: "00:02"; empty when nothing tells. */
export function momentOf(segTime: string | undefined): string {
  const seconds = anchorSeconds(segmentStart(segTime))
  return Number.isNaN(seconds) ? '' : momentLabel(seconds)
}

const ROUNDING_SECONDS = 0.5

/** Which segment was being spoken at a time such as "12:03"; -1 when none was. */
export function segmentIndexAt(segments: readonly { time?: string }[], anchor: string): number {
  const sought = anchorSeconds(anchor) + ROUNDING_SECONDS
  let current = -1
  for (const [index, { time }] of segments.entries()) {
    const start = anchorSeconds(segmentStart(time))
    if (start > sought) break
    // Neither test holds for a segment without a time.
    if (start <= sought) current = index
  }
  return current
}
