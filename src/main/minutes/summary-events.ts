import { createHook } from '../foundation/hook.ts'
import { pushToAll } from '../windows/push.ts'

/** A meeting has its final summary. */
export const summaryReady = createHook<[id: string]>()

export function notifySummaryUpdated(id: string): void {
  pushToAll('meetings:summaryUpdated', { id })
  summaryReady.emit(id)
}
