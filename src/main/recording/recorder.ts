// What the core knows about recordings while it runs. Starting, stopping and the poll share it. Nothing of it is
// stored: after a restart the poll learns from the local service what is being recorded.

import type { ActiveSession } from '../../shared/contract/recording.ts'
import { createHook } from '../foundation/hook.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { markSessionEnded, markSessionStarted } from '../service/active-session.ts'

const LATE_START_MS = 90_000

/** A start whose call failed; the service may register it all the same. */
let unansweredStart: { title: string; at: number } | null = null
const startedHere = new RecentIds()
const stopRequested = new RecentIds()
const seenRunning = new RecentIds()

/** Something has changed that the poll should look at now, and push whatever it finds. */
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

  /** The service records a session that was started here. */
  begin(session: Pick<ActiveSession, 'id' | 'title' | 'language' | 'systemAudioOk'>): void {
    startedHere.add(session.id)
    stopRequested.delete(session.id)
    markSessionStarted(session)
    setRunningWork({ isRecording: true })
  },
  /** True when this is the session of a start that seemed to have failed; it counts as started here from then on. */
  claimLateStart(id: string, title: string): boolean {
    if (!unansweredStart || Date.now() - unansweredStart.at >= LATE_START_MS) return false
    if (unansweredStart.title.trim() !== title.trim()) return false
    startedHere.add(id)
    unansweredStart = null
    return true
  },
  /** What a poll has found. */
  see(session: ActiveSession | undefined): void {
    if (session) seenRunning.add(session.id)
    setRunningWork({ isRecording: session !== undefined })
  },

  /** From now on the end of the session surprises nobody. */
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
