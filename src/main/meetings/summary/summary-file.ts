// Reads and writes `finalize.json`, the file with a meeting's summary and its lists, such as the action items. The
// summary comes from the models that Ombrel asks, or from the user.

import { join } from 'node:path'
import { withMark } from '../../../shared/meetings/lost-marks.ts'
import { within } from '../../../shared/meetings/moments.ts'
import { INTERNAL, momentsIn } from '../../../shared/meetings/summary-anchors.ts'
import { isRecord, onlyText, texts } from '../../../shared/untrusted.ts'
import { readJson } from '../../foundation/read-text.ts'
import { type StateFile, stateFile } from '../../foundation/state-file.ts'
import type { SummarySections } from './summary-sections.ts'

/** The content of the file. Its fields are checked where they are used. */
export type StoredSummary = Record<string, unknown>

export function summaryPath(folder: string): string {
  return join(folder, 'finalize.json')
}

export function summaryFile(folder: string): StateFile<StoredSummary> {
  return stateFile(
    () => summaryPath(folder),
    (stored) => stored,
  )
}

/** Returns null when there is no summary or when its file is damaged. */
export function readSummaryFile(folder: string): StoredSummary | null {
  const stored = readJson(summaryPath(folder))
  return isRecord(stored) ? stored : null
}

/** The summary with its lists. What was said without the guests stays internal, also if somebody has reworded it without its mark. */
export function sectionsOf(stored: StoredSummary): SummarySections {
  const isThen = within(withoutGuestsIn(stored).withoutGuests ?? [])
  const withMarks = (text: string) => withMark(INTERNAL, text, (point) => momentsIn(point).some(isThen))
  const listOf = (items: unknown) => texts(items).map(withMarks)
  const summary = onlyText(stored.summary)
  return {
    summary: summary && withMarks(summary),
    actionItems: listOf(stored.actionItems),
    waitingOn: listOf(stored.waitingOn),
    followUps: listOf(stored.followUps),
  }
}

/** When only colleagues were there in a meeting with guests. */
export function withoutGuestsIn({ withoutGuests }: StoredSummary): { withoutGuests?: string[] } {
  const times = texts(withoutGuests)
  return times.length > 0 ? { withoutGuests: times } : {}
}
