import { createHook } from '../foundation/hook.ts'
import { pushToAll } from '../windows/push.ts'

/** A meeting has its final summary. */
export const summaryReady = createHook<[id: string]>()

/** Final minutes took the place of a draft that others may already have shown. */
export const draftReplaced = createHook<[id: string]>()

/** The user wrote a summary anew, from which the next ones can learn. */
export const summaryEdited = createHook<[before: string, after: string]>()

/** The user should read in the chat why a summary is missing. */
export const failureNoticed = createHook<[notice: string]>()

export function notifySummaryUpdated(id: string): void {
  pushToAll('meetings:summaryUpdated', { id })
  draftReplaced.emit(id)
  summaryReady.emit(id)
}
