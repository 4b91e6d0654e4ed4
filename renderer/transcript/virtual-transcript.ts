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
}

interface VirtualTranscript {
  rows: TranscriptRow[]
  /** Where the last of them ends. */
  bottom: number
  height: number
}

/** `rowHeights` holds the measured heights by the segments' keys. */
export function buildVirtualTranscript(
  segments: readonly TranscriptSegment[],
  scrollTop: number,
  viewportHeight: number,
  rowHeights: ReadonlyMap<string, number>,
): VirtualTranscript {
  const heights = new Float64Array(segments.length).fill(TRANSCRIPT_ROW_ESTIMATE)
  for (const [key, measured] of rowHeights) {
    const index = Number.parseInt(key, 10)
    if (index < segments.length && key === transcriptSegmentKey(segments[index]!, index))
      heights[index] = measured
  }
  // Runs at every step of scrolling: one pass over plain numbers.
  const tops = new Float64Array(segments.length + 1)
  for (let index = 0; index < segments.length; index++) tops[index + 1] = tops[index]! + heights[index]!

  const height = tops[segments.length]!
  const inView = Math.max(viewportHeight, LEAST_ROWS_IN_VIEW * TRANSCRIPT_ROW_ESTIMATE)
  const overscan = TRANSCRIPT_OVERSCAN_ROWS * TRANSCRIPT_ROW_ESTIMATE
  const from = Math.min(Math.max(0, scrollTop), Math.max(0, height - inView))
  const rows: TranscriptRow[] = []
  let index = 0
  while (index < segments.length && tops[index + 1]! < from - overscan) index++
  for (; index < segments.length && tops[index]! <= from + inView + overscan; index++) {
    const segment = segments[index]!
    rows.push({ segment, index, key: transcriptSegmentKey(segment, index), top: tops[index]! })
  }
  return { rows, bottom: tops[index]!, height }
}

/** A line whose speaker becomes known later counts as another one, because the name can make it longer. */
export function transcriptSegmentKey({ channel, speaker, time }: TranscriptSegment, index: number): string {
  return `${index}-${channel}-${speaker ?? ''}-${time || 'no-time'}`
}
