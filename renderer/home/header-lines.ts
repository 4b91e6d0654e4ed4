// The words at the top of Home.

import type { CaptureStats } from '../../src/shared/contract/meetings.ts'
import type { Usage } from '../../src/shared/contract/settings.ts'

export function greeting(hour: number, name: string): string {
  const part = hour < 5 || hour >= 18 ? 'evening' : hour < 12 ? 'morning' : 'afternoon'
  return `Good ${part}${name && `, ${name}`}`
}

/** What the last week brought; null when it brought nothing. */
export function captureLine({ meetings, dictations, journalEntries }: CaptureStats): string | null {
  const parts = [
    counted(meetings, 'meeting', 'meetings'),
    counted(dictations, 'dictation', 'dictations'),
    counted(journalEntries, 'journal entry', 'journal entries'),
  ].filter(Boolean)
  return parts.length ? `This week your Knowledge grew by ${parts.join(' · ')}.` : null
}

const counted = (count: number, one: string, more: string) =>
  count > 0 ? `${count} ${count === 1 ? one : more}` : ''

export function usageLine({ providers }: Usage): string {
  const hours = (providers?.deepgram?.used ?? 0) / 3600
  const meetings = providers?.['ombrel-note']?.used ?? 0
  return `This month: ${writeHours(hours)} transcription hours · ${meetings} meetings`
}

/** One decimal below ten hours, none above. */
function writeHours(hours: number): string {
  return hours < 10 ? String(Number(hours.toFixed(1))) : String(Math.round(hours))
}
