// The minutes file of a meeting, `finalize.json`. It holds what the core had written, or what the user made of it.

import { join } from 'node:path'
import { isRecord, onlyText, texts } from '../../../shared/untrusted.ts'
import { readJson } from '../../foundation/read-text.ts'
import { type StateFile, stateFile } from '../../foundation/state-file.ts'
import type { SummarySections } from './summary-sections.ts'

/** As it stands on the disk; the fields are checked where they are used. */
export type StoredMinutes = Record<string, unknown>

export function minutesPath(folder: string): string {
  return join(folder, 'finalize.json')
}

export function minutesFile(folder: string): StateFile<StoredMinutes> {
  return stateFile(
    () => minutesPath(folder),
    (stored) => stored,
  )
}

/** Null when there are none, and for a damaged file. */
export function readMinutes(folder: string): StoredMinutes | null {
  const stored = readJson(minutesPath(folder))
  return isRecord(stored) ? stored : null
}

export function sectionsOf({ summary, actionItems, waitingOn, followUps }: StoredMinutes): SummarySections {
  return {
    summary: onlyText(summary),
    actionItems: texts(actionItems),
    waitingOn: texts(waitingOn),
    followUps: texts(followUps),
  }
}
