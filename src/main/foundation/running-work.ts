// What runs now and must not be disturbed: a recording by a restart or a quit, a change of accounts by a recording. The
// rooms above note their own work here, and everybody may read it.

interface RunningWork {
  /** A recording runs, as far as the latest poll or start could tell. */
  isRecording: boolean
  isStartInFlight: boolean
  /** A call was seen in a meeting application, whether it is recorded or not. */
  isInCall: boolean
  /** The local service is being handed to another account, and with it the data: nothing may begin that belongs to one of them. */
  isAccountChanging: boolean
  /** The application starts again in a moment, and the data folder may already be another account's. */
  isRelaunching: boolean
  /** The meetings whose minutes are being written. */
  finalizing: readonly string[]
  /** A meeting's notes go out in a moment, or are going out. */
  isSendingNotes: boolean
}

const work: RunningWork = {
  isRecording: false,
  isStartInFlight: false,
  isInCall: false,
  isAccountChanging: false,
  isRelaunching: false,
  finalizing: [],
  isSendingNotes: false,
}

export const runningWork: Readonly<RunningWork> = work

export function noteRunningWork(changes: Partial<RunningWork>): void {
  Object.assign(work, changes)
}

/** A recording or a mail that begins now would end up with the one account or the other. */
export function refuseDuringAccountChange(): void {
  if (work.isAccountChanging) throw new Error('Ombrel is changing accounts — try again in a moment.')
}

/** People sit in a meeting: nothing that can wait disturbs them. */
export function isUserBusy(): boolean {
  return work.isRecording || work.isInCall
}
