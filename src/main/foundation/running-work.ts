// What must not be disturbed by a restart, a switch of accounts or a quit. The rooms above note their own work here, and
// everybody may read it.

import type { ActiveSession } from '../../shared/contract/recording.ts'

interface RunningWork {
  /** A recording runs, as far as the latest poll or start could tell. */
  isRecording: boolean
  isStartInFlight: boolean
  /** The meetings whose minutes are being written. */
  finalizing: readonly string[]
  /** The meeting that the local service records, as its latest answer had it. */
  activeSession: ActiveSession | null
}

const work: RunningWork = {
  isRecording: false,
  isStartInFlight: false,
  finalizing: [],
  activeSession: null,
}

export const runningWork: Readonly<RunningWork> = work

export function noteRunningWork(changes: Partial<RunningWork>): void {
  Object.assign(work, changes)
}
