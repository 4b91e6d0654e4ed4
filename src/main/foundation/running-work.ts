// What must not be disturbed by a restart, a switch of accounts or a quit. The rooms above note their own work here, and
// everybody may read it.

interface RunningWork {
  /** A recording runs, as far as the latest poll or start could tell. */
  isRecording: boolean
  isStartInFlight: boolean
  /** The meetings whose minutes are being written. */
  finalizing: readonly string[]
}

const work: RunningWork = {
  isRecording: false,
  isStartInFlight: false,
  finalizing: [],
}

export const runningWork: Readonly<RunningWork> = work

export function noteRunningWork(changes: Partial<RunningWork>): void {
  Object.assign(work, changes)
}
