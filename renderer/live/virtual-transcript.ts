// Which lines of a transcript are drawn: a meeting of five thousand lines opens as fast as one of fifty.

import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'

/** Taken for a line that was never drawn. */
const TRANSCRIPT_ROW_ESTIMATE = 28
/** Drawn above and below what is in view, so that scrolling shows no gap. */
const TRANSCRIPT_OVERSCAN_ROWS = 8
const LEAST_ROWS_IN_VIEW = 16

interface TranscriptRow {
  segment: TranscriptSegment
  index: number
  key: string
  top: number
  bottom: number
}

/** `rowHeights` holds the measured heights by the segments' keys. */
export function buildVirtualTranscript(
  segments: readonly TranscriptSegment[],
  scrollTop: number,
  viewportHeight: number,
  rowHeights: ReadonlyMap<string, number>,
): { rows: TranscriptRow[]; height: number } {
  let height = 0
  const all = segments.map((segment, index) => {
    const key = transcriptSegmentKey(segment, index)
    const top = height
    height += rowHeights.get(key) ?? TRANSCRIPT_ROW_ESTIMATE
    return { segment, index, key, top, bottom: height }
  })
  const inView = Math.max(viewportHeight, LEAST_ROWS_IN_VIEW * TRANSCRIPT_ROW_ESTIMATE)
  const overscan = TRANSCRIPT_OVERSCAN_ROWS * TRANSCRIPT_ROW_ESTIMATE
  const from = Math.min(Math.max(0, scrollTop), Math.max(0, height - inView))
  const rows = all.filter(({ top, bottom }) => bottom >= from - overscan && top <= from + inView + overscan)
  return { rows, height }
}

/** A line whose speaker becomes known later counts as another one, because the name can make it longer. */
function transcriptSegmentKey({ channel, speaker, time }: TranscriptSegment, index: number): string {
  return `${channel}-${speaker ?? ''}-${time || 'no-time'}-${index}`
}
