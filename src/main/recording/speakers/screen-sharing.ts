// Tells the windows who shares their screen in the running meeting, so that the live window can offer to read its text.

import type { LiveSharing } from '../../../shared/contract/live.ts'
import { pushToAll } from '../../windows/push.ts'
import { meetingApps } from './meeting-apps.ts'
import { isMonitorUsable } from './speaker-monitor.ts'
import { trackedRecording } from './track-speakers.ts'

let lastTold = ''

export function currentSharing(): LiveSharing | null {
  const recording = trackedRecording()
  if (!recording) return null
  const { sharing, isAllowed } = meetingApps()
  return { sessionId: recording.id, ...sharing, axAvailable: isAllowed !== false && isMonitorUsable() }
}

/** Tells the windows who shares their screen, if that has changed. */
export function tellSharing(): void {
  const sharing = currentSharing()
  const now = JSON.stringify(sharing)
  if (sharing && now !== lastTold) pushToAll('live:sharing', sharing)
  lastTold = now
}
