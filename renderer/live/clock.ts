// Times of a running meeting.

import { timeOfDay } from '../../src/shared/day-labels.ts'
import { anchorSeconds } from '../../src/shared/summary-anchors.ts'
import { pad2 } from '../../src/shared/text.ts'

/** "4:07", or "1:04:07" from one hour on. */
export function elapsedTime(startedAt: string | undefined, now: number): string {
  const seconds = Math.max(0, Math.round((now - Date.parse(startedAt ?? '')) / 1000)) || 0
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}:${pad2(seconds % 60)}`
  return `${Math.floor(minutes / 60)}:${pad2(minutes % 60)}:${pad2(seconds % 60)}`
}

/** The beginning of a segment's place in the meeting: "00:02" of "00:02 – 00:09". */
export function segmentStart(segTime = ''): string {
  return segTime.split(/[–-]/)[0]!.trim()
}

/** When a segment was said: "14:05". */
export function segmentClockTime(startedAt: string | undefined, segTime: string | undefined): string {
  const start = Date.parse(startedAt ?? '')
  if (Number.isNaN(start)) return ''
  const place = segmentStart(segTime)
  const seconds = /^\d+(?::\d+){1,2}$/.test(place) ? anchorSeconds(place) : 0
  return timeOfDay(new Date(start + seconds * 1000))
}
