// The list of past dictations, and how the view "Dictation" filters and groups it.

import type { DictationHistoryEntry, DictationMode } from '../../src/shared/contract/dictation.ts'
import { dayLabel } from '../../src/shared/dates/day-labels.ts'
import { createKnownList } from '../app/known-list.ts'
import { ombrel } from '../ombrel.ts'

const history = createKnownList<DictationHistoryEntry>(ombrel.history)

export const useHistory = history.use
export const followHistory = history.follow

export function removeEntry(entry: DictationHistoryEntry): Promise<void> {
  const removal = ombrel.history.remove(entry.id).then(() => entry)
  return history.remove(entry, removal, {
    done: 'Deleted',
    refused: "Couldn't delete",
    notRestored: "Couldn't bring it back — try again.",
  })
}

export type Filter = 'all' | DictationMode

export const FILTERS: readonly { value: Filter; label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'fix', label: 'Dictations' },
  { value: 'translate', label: 'Translate' },
  { value: 'ask', label: 'Ask' },
]

interface Day {
  label: string
  entries: DictationHistoryEntry[]
}

/** Returns the entries that match the filter and the search, grouped by day. */
export function daysOf(entries: readonly DictationHistoryEntry[], filter: Filter, query: string): Day[] {
  const needle = query.trim().toLowerCase()
  const days: Day[] = []
  for (const entry of entries) {
    const { mode, raw, result, ts } = entry
    if (filter !== 'all' && mode !== filter) continue
    if (needle && ![raw, result].some((text) => text.toLowerCase().includes(needle))) continue
    const label = dayLabel(ts)
    if (days.at(-1)?.label === label) days.at(-1)!.entries.push(entry)
    else days.push({ label, entries: [entry] })
  }
  return days
}
