import { createHook } from '../foundation/hook.ts'
import { pushToAll } from '../windows/push.ts'

/** Called when a meeting has got its final summary. */
export const summaryReady = createHook<[id: string]>()

export function notifySummaryUpdated(id: string): void {
  pushToAll('meetings:summaryUpdated', { id })
  summaryReady.emit(id)
}
