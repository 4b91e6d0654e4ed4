// The texts at the top of Home: the greeting, what this week has brought, and what was used this month.

import type { CaptureStats } from '../../src/shared/contract/meetings.ts'
import type { Usage } from '../../src/shared/contract/settings.ts'
import { counted } from '../../src/shared/counts.ts'
import { planUsage, roundHours } from '../app/usage.ts'

export function greeting(hour: number, name: string): string {
  const part = hour < 5 || hour >= 18 ? 'evening' : hour < 12 ? 'morning' : 'afternoon'
  return `Good ${part}${name && `, ${name}`}`
}

/** Counts what was added to Knowledge this week. Returns null when nothing was. */
export function captureLine({ meetings, dictations, journalEntries }: CaptureStats): string | null {
  const parts = [
    meetings > 0 && counted(meetings, 'meeting'),
    dictations > 0 && counted(dictations, 'dictation'),
    journalEntries > 0 && counted(journalEntries, 'journal entry', 'journal entries'),
  ].filter(Boolean)
  return parts.length ? `This week your Knowledge grew by ${parts.join(' · ')}.` : null
}

export function usageLine(usage: Usage): string {
  const { hours, meetings } = planUsage(usage)
  return `This month: ${counted(roundHours(hours), 'transcription hour')} · ${counted(meetings, 'meeting')}`
}
