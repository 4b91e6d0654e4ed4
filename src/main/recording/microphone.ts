import type { ActiveSession } from '../../shared/contract/recording.ts'
import { textIn } from '../../shared/interface-language.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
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
    textIn(resolveUiLanguage(), {
      en: 'Recording without your microphone — only the other side is captured. Enable it in Settings → Privacy & permissions.',
      zh: '没录到你的麦克风——只录下了对方的声音。请在「设置 → 隐私与权限」中打开。',
    }),
  )
}
