import type { ActiveSession } from '../../shared/contract/recording.ts'
import { textIn } from '../../shared/interface-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { isMicGranted } from '../foundation/system/permissions.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'
import { forceNextBroadcast } from './broadcast.ts'
import { perRecording, type Recording, recorder } from './recorder.ts'

interface Permission {
  /** Whether macOS allows the microphone; null while unknown. */
  isGranted: boolean | null
}

/** Finding out starts a helper program, so it is done once for each recording. */
const permissionFor = perRecording((recording) => {
  const permission: Permission = { isGranted: null }
  void check(permission, recording)
  return permission
})

/** Whether the user's microphone works in this recording, and if not, why. Empty while unknown. */
export function microphoneOf(recording: Recording): Pick<ActiveSession, 'micOk' | 'micIssue'> {
  const { isGranted } = permissionFor(recording)
  if (recording.hasMicFailed) return { micOk: false, micIssue: 'unavailable' }
  if (isGranted === null) return {}
  return isGranted ? { micOk: true } : { micOk: false, micIssue: 'permission' }
}

async function check(permission: Permission, recording: Recording): Promise<void> {
  const isGranted = await isMicGranted()
  if (recorder.current() !== recording || isGranted === null) return
  permission.isGranted = isGranted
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
