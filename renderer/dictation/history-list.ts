// The list of past dictations, and how the view "Dictation" filters and groups it.

import type { DictationHistoryEntry, DictationMode } from '../../src/shared/contract/dictation.ts'
import { dayLabel } from '../../src/shared/dates/day-labels.ts'
import { dayOf } from '../../src/shared/dates/days.ts'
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

interface HistoryItem {
  entry: DictationHistoryEntry
  /** The name of its day, above the first entry of each day. */
  day?: string
}

/** Returns the entries that match the filter and the search, in the same order. */
export function findEntries(
  entries: readonly DictationHistoryEntry[],
  filter: Filter,
  query: string,
): HistoryItem[] {
  const needle = query.trim().toLowerCase()
  const found: HistoryItem[] = []
  let lastDay: string | null = null
  for (const entry of entries) {
    const { mode, raw, result, ts } = entry
    if (filter !== 'all' && mode !== filter) continue
    if (needle && ![raw, result].some((text) => text.toLowerCase().includes(needle))) continue
    const day = dayOf(ts)
    found.push(day === lastDay ? { entry } : { entry, day: dayLabel(ts) })
    lastDay = day
  }
  return found
}
