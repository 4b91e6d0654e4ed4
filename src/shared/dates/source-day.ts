// How old a source is. A page about a meeting in May is from May, even if somebody corrected a word in it later.

import type { WikiPageMeta } from '../contract/wiki.ts'
import { localDateStamp } from '../text.ts'

const DAY_IN_TEXT = /(20\d\d)[-_/.](0[1-9]|1[0-2])[-_/.](0[1-9]|[12]\d|3[01])(?!\d)/

const DAY_MS = 24 * 60 * 60 * 1000

/** Tells a language model what to do with sources that have a date. */
export const NEWEST_WINS =
  'Each source carries its date. When two sources disagree, the most recent one is the current truth: answer from it, and say in a few words that it replaced the earlier one (with both dates). Never blend the two or present the older as current.'

/** When the meeting was that a page is about, or when any other page was last changed. */
export const pageTime = ({ heldAt, mtime }: Pick<WikiPageMeta, 'heldAt' | 'mtime'>) => heldAt ?? mtime

/** The day in a page's path or title, or else the day of its last change, as YYYY-MM-DD; empty if there is none. */
export function sourceDay(relPath: string, title: string, mtime: number): string {
  const day = dayIn(relPath) ?? dayIn(title)
  if (day) return day.join('-')
  const changed = new Date(mtime)
  return Number.isNaN(changed.getTime()) ? '' : localDateStamp(changed)
}

/** The beginning of a source's day, in milliseconds. */
export function sourceTime(relPath: string, title: string, mtime: number): number {
  const day = sourceDay(relPath, title, mtime)
  if (!day) return mtime
  const [year, month, date] = day.split('-').map(Number)
  return new Date(year!, month! - 1, date).getTime()
}

function dayIn(text: string): string[] | undefined {
  return DAY_IN_TEXT.exec(text)?.slice(1)
}

const HALF_LIFE_MS = 60 * DAY_MS

/** How fresh a source is: 1 for today, and half as much after each half-life. */
export function freshness(at: number): number {
  return 0.5 ** (Math.max(0, Date.now() - at) / HALF_LIFE_MS)
}
