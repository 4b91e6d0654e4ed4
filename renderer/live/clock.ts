// Times of a running meeting.

import { useEffect, useState } from 'react'
import { anchorSeconds } from '../../src/shared/summary-anchors.ts'
import { pad2 } from '../../src/shared/text.ts'

/** The current time, renewed every second. */
export function useSeconds(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return now
}

/** "4:07", or "1:04:07" from one hour on. */
export function elapsedTime(startedAt: string | undefined, now: number): string {
  const seconds = Math.max(0, Math.round((now - Date.parse(startedAt ?? '')) / 1000)) || 0
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return `${minutes}:${pad2(seconds % 60)}`
  return `${Math.floor(minutes / 60)}:${pad2(minutes % 60)}:${pad2(seconds % 60)}`
}

/** When a line of the transcript was said, as "14:05"; `segTime` is its place in the meeting, as in "00:02 – 00:09". */
export function segmentClockTime(startedAt: string | undefined, segTime = ''): string {
  const start = Date.parse(startedAt ?? '')
  if (Number.isNaN(start)) return ''
  const place = segTime.split(/[–-]/)[0]!.trim()
  const seconds = /^\d+(?::\d+){1,2}$/.test(place) ? anchorSeconds(place) : 0
  return clockTimeOf(new Date(start + seconds * 1000))
}

export function clockNow(): string {
  return clockTimeOf(new Date())
}

const clockTimeOf = (date: Date) => `${pad2(date.getHours())}:${pad2(date.getMinutes())}`
