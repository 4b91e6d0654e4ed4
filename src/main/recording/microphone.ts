import type { ActiveSession } from '../../shared/contract/recording.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { isMicGranted } from '../foundation/system/permissions.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'
import { forceNextBroadcast } from './broadcast.ts'

/**
 * Whether macOS allows the microphone, for the session named here; null while unknown. Finding out starts a helper
 * program, so it is done once for each session.
 */
let micCheck: { sessionId: string; isGranted: boolean | null } | null = null

const failedSessions = new RecentIds()

/** Records that the microphone could not be opened when the session began. */
export function markMicrophoneFailed(sessionId: string): void {
  failedSessions.add(sessionId)
}

/** Whether the user's microphone works in this session, and if not, why. Empty while unknown. */
export function microphoneOf(sessionId: string): Pick<ActiveSession, 'micOk' | 'micIssue'> {
  if (micCheck?.sessionId !== sessionId) void checkPermission(sessionId)
  if (failedSessions.has(sessionId)) return { micOk: false, micIssue: 'unavailable' }
  const isGranted = micCheck?.isGranted ?? null
  if (isGranted === null) return {}
  return isGranted ? { micOk: true } : { micOk: false, micIssue: 'permission' }
}

async function checkPermission(sessionId: string): Promise<void> {
  const check = { sessionId, isGranted: null as boolean | null }
  micCheck = check
  const isGranted = await isMicGranted()
  if (micCheck !== check || isGranted === null) return
  check.isGranted = isGranted
  forceNextBroadcast()
  if (isGranted) return
  nudgePermission(
    'rec-mic',
    'Recording without your microphone — only the other side is captured. Enable it in Settings → Privacy & permissions.',
  )
}
