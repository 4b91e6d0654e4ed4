// What the user is told about a recording while it starts, runs or has ended.

import type { RecordingNotice, RecordingSource } from '../../shared/contract/recording.ts'
import { textIn } from '../../shared/interface-language.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { isLiveWindowVisible, showLiveWindow } from '../windows/live-window.ts'
import { focusMainWindow, sendToMainWindow, sendToMainWindowQuiet } from '../windows/main-window.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'

const TITLES = {
  en: { notStarted: 'Ombrel could not start recording', running: 'Ombrel recording' },
  zh: { notStarted: 'Ombrel 没能开始录音', running: 'Ombrel 录音' },
}

/** Starts from these places show by themselves that they have failed. */
const TELLING_SOURCES = new Set<RecordingSource | undefined>(['popover', 'setup', 'calendar'])

/**
 * Tells the main window that a recording did not start. Shows a notification of the system, too, where the user would
 * not see it there.
 */
export function startRefused(source: RecordingSource | undefined, text: string): void {
  sendToMainWindowQuiet('recording:notice', { text })
  if (TELLING_SOURCES.has(source) || isLiveWindowVisible()) return
  notify(TITLES[resolveUiLanguage()].notStarted, text, focusMainWindow)
}

const MIC_FAILURES = {
  en: {
    missing:
      'No microphone was found — connect one, or pick an input in System Settings → Sound. Only the other side of the call is being captured; end and restart once it is there.',
    busy: "Couldn't open your microphone — another app may be using it (a Bluetooth headset in call mode does this), or Ombrel may not have microphone access yet (Settings → Privacy & permissions). Only the other side of the call is being captured; end and restart once it's free.",
  },
  zh: {
    missing:
      '没有找到麦克风——请接上一个，或在「系统设置 → 声音」里选择输入设备。现在只录下了对方的声音；接好后请结束并重新开始。',
    busy: '打不开你的麦克风——可能有别的应用在用（蓝牙耳机在通话模式时就会这样），也可能 Ombrel 还没有麦克风权限（设置 → 隐私与权限）。现在只录下了对方的声音；麦克风空出来后请结束并重新开始。',
  },
}

/** Tells why a recording that has begun lacks the user's voice. */
export function tellMicFailure(message: string): void {
  const isMissing = /no (?:input |such )?device|not found/i.test(message)
  const isForbidden = /denied|permission|authoriz/i.test(message)
  const { missing, busy } = MIC_FAILURES[resolveUiLanguage()]
  sendToMainWindowQuiet('recording:notice', {
    text: isMissing ? missing : busy,
    ...(isForbidden && { action: 'settings' as const }),
  })
}

/** Tells that a recording that has begun lacks the others in the call. */
export function tellOnlyMic(): void {
  nudgePermission(
    'rec-system-audio',
    textIn(resolveUiLanguage(), {
      en: "Recording your mic only — the call's other side isn't captured. Enable system audio in Settings → Privacy & permissions.",
      zh: '只录到了你的麦克风——没录到通话的另一侧。请在「设置 → 隐私与权限」中打开系统录音。',
    }),
  )
}

/**
 * Tells the user, in the main window and with a notification of the system, what happened to a recording that runs or
 * has ended.
 */
export function tellAboutRecording(notice: RecordingNotice): void {
  sendToMainWindowQuiet('recording:notice', notice)
  notifyBySystem(notice)
}

/**
 * Shows a notification of the system alone, for what the main window shows by itself. While the live window is open, it
 * tells what concerns the running recording.
 */
export function notifyBySystem({ text, meetingId }: RecordingNotice): void {
  if (isLiveWindowVisible() && !meetingId) return
  const open = () => {
    if (meetingId) sendToMainWindow('open-meeting', meetingId)
    else if (runningWork.isRecording) showLiveWindow()
    else focusMainWindow()
  }
  notify(TITLES[resolveUiLanguage()].running, text, open)
}
