import type { RecordingNotice, RecordingSource } from '../../shared/contract/recording.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { isLiveWindowVisible } from '../windows/live-window.ts'
import { sendToMainWindowQuiet } from '../windows/main-window.ts'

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
  notify(TITLES[resolveUiLanguage()].notStarted, text)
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
  notify(TITLES[resolveUiLanguage()].running, text)
}
