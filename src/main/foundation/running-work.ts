// What runs now and must not be disturbed: a recording by a restart or a quit, a change of accounts by a recording. The
// rooms above set their own work here, and everybody may read it.

interface RunningWork {
  /** A recording runs, as far as the latest poll or start could tell. */
  isRecording: boolean
  isStartInFlight: boolean
  /** A call was seen in a meeting application, whether it is recorded or not. */
  isInCall: boolean
  /** The account will change as soon as nothing runs: what begins by itself waits until it has. */
  isWindingDown: boolean
  /** The account changes, or has changed without Ombrel: nothing may begin that belongs to one of them. */
  isAccountChanging: boolean
  /** The local service has not said yet whether it runs for the one whose data lies here. */
  isAccountUnclear: boolean
  /** The application starts again in a moment, perhaps with another account's data. */
  isRelaunching: boolean
  /** The meetings whose minutes are being written. */
  finalizing: readonly string[]
  /** The user speaks a text into some application, or it is on its way there. */
  isDictating: boolean
  /** A meeting's notes go out in a moment, or are going out. */
  isSendingNotes: boolean
}

const work: RunningWork = {
  isRecording: false,
  isStartInFlight: false,
  isInCall: false,
  isWindingDown: false,
  isAccountChanging: false,
  isAccountUnclear: false,
  isRelaunching: false,
  finalizing: [],
  isDictating: false,
  isSendingNotes: false,
}

export const runningWork: Readonly<RunningWork> = work

export function setRunningWork(changes: Partial<RunningWork>): void {
  Object.assign(work, changes)
}

/** What begins now would end up with the one account or the other. */
export function refuseDuringAccountChange(): void {
  const reason = whyNothingBegins()
  if (reason) throw new Error(reason)
}

export function whyNothingBegins(): string | null {
  return isAccountLeaving() ? 'Ombrel is changing accounts — try again in a moment.' : null
}

export function isAccountLeaving(): boolean {
  return work.isAccountChanging || work.isRelaunching
}

/** For what begins by itself, and may as well do so later. */
export function mayBeginUnasked(): boolean {
  return !work.isWindingDown && !isAccountLeaving()
}

/** People sit in a meeting: nothing that can wait disturbs them. */
export function isUserBusy(): boolean {
  return work.isRecording || work.isInCall
}
