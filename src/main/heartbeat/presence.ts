import { runningWork } from '../foundation/running-work.ts'

/** Whether the user is in a meeting, where nothing that can wait may disturb them. */
export function userBusy(): boolean {
  return runningWork.isRecording
}
