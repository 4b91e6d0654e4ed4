// What is running now and must not be disturbed: no restart or quit interrupts a recording, for example, and no
// recording begins while the account is changing. The rooms above record here what they are doing, and everybody may
// read it.

import type { Texts } from '../../shared/interface-language.ts'
import { ErrorForUser } from './error-for-user.ts'

interface RunningWork {
  /** A recording is running, according to the latest answer of the local service. */
  isRecording: boolean
  isStartInFlight: boolean
  /** The user is in a call, whether it is recorded or not. */
  isInCall: boolean
  /** The account will change as soon as nothing is running. Until then, only what the user asks for begins. */
  isWindingDown: boolean
  /** The account is changing, or another program has changed it. Nothing that belongs to an account may begin. */
  isAccountChanging: boolean
  /** It isn't known yet whether the local service is signed in to the account whose data is open here. */
  isAccountUnclear: boolean
  /** The application is about to restart, perhaps with another account's data. */
  isRelaunching: boolean
  /** The ids of the meetings whose summaries are being written. */
  summariesBeingWritten: readonly string[]
  /** The user is dictating, or the dictated text is still on its way into another application. */
  isDictating: boolean
  /** The notes of a meeting are being sent, or will be in a moment. */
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
  summariesBeingWritten: [],
  isDictating: false,
  isSendingNotes: false,
}

export const runningWork: Readonly<RunningWork> = work

export function setRunningWork(changes: Partial<RunningWork>): void {
  Object.assign(work, changes)
}

export const ACCOUNT_CHANGES: Texts = {
  en: 'Ombrel is changing accounts — try again in a moment.',
  zh: 'Ombrel 正在切换账号——请稍后再试。',
}

/** Throws while the account is changing: what begins then could end up with the wrong account. */
export function refuseDuringAccountChange(): void {
  if (isAccountLeaving()) throw new ErrorForUser(ACCOUNT_CHANGES)
}

export function whyNothingBegins(): string | null {
  return isAccountLeaving() ? ACCOUNT_CHANGES.en : null
}

export function isAccountLeaving(): boolean {
  return work.isAccountChanging || work.isRelaunching
}

/** Returns whether work that nobody has asked for may begin now. It can be done later instead. */
export function mayBeginUnasked(): boolean {
  return !work.isWindingDown && !isAccountLeaving()
}

/** Returns whether the user is in a meeting, when nothing that can wait should disturb them. */
export function isUserBusy(): boolean {
  return work.isRecording || work.isInCall
}
