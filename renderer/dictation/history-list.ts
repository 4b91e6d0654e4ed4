// The list of past dictations, and how the view "Dictation" filters and groups it.

import type { DictationMode } from '../../src/shared/contract/dictation.ts'
import type { DictationHistoryEntry } from '../../src/shared/contract/history.ts'
import { dayLabel } from '../../src/shared/dates/day-labels.ts'
import { dayOf } from '../../src/shared/dates/days.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { asSearched } from '../../src/shared/words/searchable.ts'
import { createKnownList } from '../app/known-list.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

const history = createKnownList<DictationHistoryEntry>(ombrel.history)

export const useHistory = history.use
export const followHistory = history.follow

const REMOVAL = {
  en: {
    done: 'Deleted',
    refused: "Couldn't delete",
    notRestored: "Couldn't bring it back — try again.",
  },
  zh: { done: '已删除', refused: '没删掉，再试一次', notRestored: '没能恢复，再试一次' },
}

export function removeEntry(entry: DictationHistoryEntry): Promise<void> {
  const removal = ombrel.history.remove(entry.id).then(() => entry)
  return history.remove(entry, removal, REMOVAL[languageNow()])
}

export type Filter = 'all' | DictationMode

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
  language: InterfaceLanguage,
): HistoryItem[] {
  const needle = asSearched(query.trim())
  const found: HistoryItem[] = []
  let lastDay: string | null = null
  for (const entry of entries) {
    const { mode, raw, result, ts } = entry
    if (filter !== 'all' && mode !== filter) continue
    if (needle && ![raw, result].some((text) => asSearched(text).includes(needle))) continue
    const day = dayOf(ts)
    found.push(day === lastDay ? { entry } : { entry, day: dayLabel(ts, language) })
    lastDay = day
  }
  return found
}
