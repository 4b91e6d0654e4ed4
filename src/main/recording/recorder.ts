// What the core knows about recordings while it runs. Starting, stopping and the poll share it. Nothing of it is
// stored: after a restart the poll learns from the local service what is being recorded.

import { createHook } from '../foundation/hook.ts'
import { RecentIds } from './recent-ids.ts'

interface PendingStart {
  id: string
  title: string
  at: number
  systemAudioOk: boolean
}

interface Recorder {
  recordingNow: boolean
  startInFlight: boolean
  /** The session that was just started; it counts as running until the service lists it. */
  pendingStart: PendingStart | null
  /** A start whose call failed; the service may register it all the same. */
  pendingDesktopStart: { title: string; at: number } | null
}

export const recorder: Recorder = {
  recordingNow: false,
  startInFlight: false,
  pendingStart: null,
  pendingDesktopStart: null,
}

export const desktopStarted = new RecentIds()
export const micFailedSessions = new RecentIds()
/** Ended by this application: the service may list them once more. */
export const endedSessions = new RecentIds()
/** A stop was asked for, so their end surprises nobody. */
export const stopRequested = new RecentIds()
/** Seen running by a poll. */
export const seenActive = new RecentIds()

/** Something has changed that the poll should look at now, and push whatever it finds. */
export const pollWanted = createHook()

export function isRecording(): boolean {
  return recorder.recordingNow
}

export function isStartInFlight(): boolean {
  return recorder.startInFlight
}
