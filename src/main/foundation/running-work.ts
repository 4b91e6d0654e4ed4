import type { ActiveSession } from '../../shared/contract/recording.ts'

/** What must not be disturbed by a restart, a switch of accounts or a quit. */
export interface RunningWork {
  /** The running recording, asked of the local service; null when none runs or it can't be asked. */
  activeSession(): Promise<ActiveSession | null>
  /** The latest poll saw a recording. */
  isRecording(): boolean
  /** A recording runs and the local service was heard of lately. */
  isRecordingConfirmed(): boolean
  isStartInFlight(): boolean
  /** A meeting's minutes are being written. */
  isFinalizing(): boolean
}

/** Until the rooms above report theirs, no work runs. */
export const runningWork: RunningWork = {
  activeSession: async () => null,
  isRecording: () => false,
  isRecordingConfirmed: () => false,
  isStartInFlight: () => false,
  isFinalizing: () => false,
}

export function reportRunningWork(work: Partial<RunningWork>): void {
  Object.assign(runningWork, work)
}
