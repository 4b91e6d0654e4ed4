import type { RecordingNotice, RecordingSource } from '../../shared/contract/recording.ts'
import { notify } from '../foundation/system/notify.ts'
import { isLiveWindowVisible } from '../windows/live-window.ts'
import { sendToMainWindowQuiet } from '../windows/main-window.ts'

/** These show a failed start themselves. */
const TELLING_SOURCES = new Set<RecordingSource | undefined>(['popover', 'setup', 'calendar'])

/** Tells the main window that a recording did not start, and the system where nobody would see it there. */
export function startRefused(source: RecordingSource | undefined, text: string): void {
  sendToMainWindowQuiet('recording:notice', { text })
  if (TELLING_SOURCES.has(source) || isLiveWindowVisible()) return
  notify('Ombrel could not start recording', text)
}

/** What happened to the running recording, or to one that has ended. */
export function tellAboutRecording(notice: RecordingNotice): void {
  sendToMainWindowQuiet('recording:notice', notice)
  tellOutside(notice)
}

/** For what the main window shows by itself. */
export function tellOutside({ text, meetingId }: RecordingNotice): void {
  if (isLiveWindowVisible() && !meetingId) return
  notify('Ombrel recording', text)
}
