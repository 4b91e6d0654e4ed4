import type { OpenAction } from '../../src/shared/contract/meetings.ts'
import { counted } from '../../src/shared/counts.ts'
import { daysFromToday } from '../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'
import { localDateStamp } from '../../src/shared/text.ts'

const COMMITMENT_MAX_AGE_DAYS = 7

/** Counts calendar days, so yesterday evening is one day ago. Returns 0 without a readable date. */
function daysAgo(startedAt: string | undefined): number {
  const started = new Date(startedAt ?? '')
  return Number.isNaN(started.getTime()) ? 0 : Math.max(0, -daysFromToday(localDateStamp(started)))
}

export function ageLabel(startedAt: string, language: InterfaceLanguage): string {
  const days = daysAgo(startedAt)
  if (days === 0) return textIn(language, { en: 'today', zh: '今天' })
  return textIn(language, { en: `${counted(days, 'day')} ago`, zh: `${days} 天前` })
}

/** Whether a commitment is shown on Home. Older ones only stand on the page of their meeting. */
export function isFresh({ startedAt }: OpenAction): boolean {
  return daysAgo(startedAt) <= COMMITMENT_MAX_AGE_DAYS
}
