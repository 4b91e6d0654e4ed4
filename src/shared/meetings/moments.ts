// Moments of a meeting, counted from its beginning.

import { pad2 } from '../two-digits.ts'

/** When something was said, counted from the beginning of the meeting: "04:07", or "1:04:07" after an hour. */
export function momentLabel(seconds: number): string {
  const [minutes, rest] = [Math.floor(seconds / 60), pad2(Math.floor(seconds % 60))]
  if (minutes < 60) return `${pad2(minutes)}:${rest}`
  return `${Math.floor(minutes / 60)}:${pad2(minutes % 60)}:${rest}`
}

/** The times in a text such as "31:10 – 45:00". */
export function timesIn(text: string): string[] {
  return text.match(/\d{1,3}(?::\d\d){1,2}/g) ?? []
}

/**
 * Returns a function that tells whether a moment lies in one of these spans, such as "31:10 – 45:00". A span without an end goes on
 * until the end of the meeting.
 */
export function within(spans: string[]): (moment: string) => boolean {
  const ranges = spans.flatMap((span) => {
    const [from, to = Number.POSITIVE_INFINITY] = timesIn(span).map(anchorSeconds)
    return from === undefined ? [] : [{ from, to }]
  })
  return (moment) => {
    const seconds = anchorSeconds(moment)
    return ranges.some(({ from, to }) => from <= seconds && seconds <= to)
  }
}

/** The seconds of a time such as "12:03" or "1:02:10"; NaN if the text isn't a time. */
export function anchorSeconds(time: string): number {
  return time.split(':').reduce((seconds, part) => seconds * 60 + Number.parseInt(part, 10), 0)
}
