// What the application knows about the current recording, shared by starting, stopping and polling. This state is not
// stored: after a restart, the first poll learns from the local service what is being recorded.

import type { ActiveSession } from '../../shared/contract/recording.ts'
import { createHook } from '../foundation/hook.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { markSessionEnded, markSessionStarted } from '../service/active-session.ts'

const LATE_START_MS = 90_000

/** The last start to which the local service gave no answer. The recording may have begun all the same. */
let unansweredStart: { title: string; at: number } | null = null
const startedHere = new RecentIds()
const stopRequested = new RecentIds()
const seenRunning = new RecentIds()

/** Asks for a poll at once, whose result is pushed to the windows even when it looks the same as before. */
export const pollWanted = createHook()

export const recorder = {
  beginStart(): void {
    setRunningWork({ isStartInFlight: true })
  },
  startAnswered(): void {
    unansweredStart = null
  },
  startUnanswered(title: string): void {
    unansweredStart = { title, at: Date.now() }
  },
  endStart(): void {
    setRunningWork({ isStartInFlight: false })
  },

  /** The local service is recording a session that was started here. */
  begin(session: Pick<ActiveSession, 'id' | 'title' | 'language' | 'systemAudioOk'>): void {
    startedHere.add(session.id)
    stopRequested.delete(session.id)
    markSessionStarted(session)
    setRunningWork({ isRecording: true })
  },
  /**
   * Returns true when this session belongs to the last start that got no answer. From then on it counts as started
   * here.
   */
  claimLateStart(id: string, title: string): boolean {
    if (!unansweredStart || Date.now() - unansweredStart.at >= LATE_START_MS) return false
    if (unansweredStart.title.trim() !== title.trim()) return false
    startedHere.add(id)
    unansweredStart = null
    return true
  },
  /** Takes over what a poll has found: the session that is running, if any. */
  updateFromPoll(session: ActiveSession | undefined): void {
    if (session) seenRunning.add(session.id)
    setRunningWork({ isRecording: session !== undefined })
  },

  /** The user has asked for this session to end, so its end is not reported as unexpected. */
  requestStop(id: string): void {
    stopRequested.add(id)
  },
  stopFailed(id: string): void {
    stopRequested.delete(id)
  },
  end(id: string): void {
    markSessionEnded(id)
    setRunningWork({ isRecording: false })
  },

  isStartedHere: (id: string): boolean => startedHere.has(id),
  isStopRequested: (id: string): boolean => stopRequested.has(id),
  wasSeenRunning: (id: string): boolean => seenRunning.has(id),
}
