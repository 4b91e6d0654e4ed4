import { updateTickKeys } from './action-ticks.ts'
import { updateNudgeKeys } from './commitment-nudges.ts'
import { updateTodoKeys } from './todos.ts'

/**
 * Keeps ticks, to-dos and counts of reminders with action items that were reworded because a person was renamed. `keys`
 * has the new key for each old one, since the key of an item is made of its words.
 */
export function updateActionKeys(meetingId: string, keys: Map<string, string>): void {
  updateTickKeys(meetingId, keys)
  updateTodoKeys(meetingId, keys)
  updateNudgeKeys(meetingId, keys)
}
