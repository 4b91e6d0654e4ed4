// Times of a running meeting.

import { timeOfDay } from '../../src/shared/day-labels.ts'
import { anchorSeconds } from '../../src/shared/summary-anchors.ts'
import { pad2 } from '../../src/shared/text.ts'
import { segmentStart } from '../transcript/segment-times.ts'

/** "4:07", or "1:04:07" from one hour on. */
export function elapsedTime(startedAt: string | undefined, now: number): string {
  // A missing or unreadable start gives NaN, which passes through Math.max and becomes 0 at the
  // end. A start in the future also counts as 0.
  const seconds = Math.max(0, Math.round((now - Date.parse(startedAt ?? '')) / 1000)) || 0
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}:${pad2(seconds % 60)}`
  return `${Math.floor(minutes / 60)}:${pad2(minutes % 60)}:${pad2(seconds % 60)}`
}

/** When a segment was said: "14:05", or "14:05:12". */
export function segmentClockTime(
  startedAt: string | undefined,
  segTime: string | undefined,
  { hasSeconds = false } = {},
): string {
  const start = Date.parse(startedAt ?? '')
  if (Number.isNaN(start)) return ''
  const place = segmentStart(segTime)
  // A place must be two or three numbers with colons, such as 02:30 or 1:02:03. Anything else,
  // "1:x" for instance, counts as 0 seconds, so the line gets the time at which the meeting began.
  const seconds = /^\d+(?::\d+){1,2}$/.test(place) ? anchorSeconds(place) : 0
  const at = new Date(start + seconds * 1000)
  return hasSeconds ? `${timeOfDay(at)}:${pad2(at.getSeconds())}` : timeOfDay(at)
}
