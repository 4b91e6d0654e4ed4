import { moveTicks } from './action-ticks.ts'
import { moveCommitments } from './commitment-nudges.ts'
import { relinkTodos } from './todos.ts'

/** An item's key is made of its words. When only a name changes in them, what the user did with the item goes along. */
export function followActions(meetingId: string, keys: Map<string, string>): void {
  moveTicks(meetingId, keys)
  relinkTodos(meetingId, keys)
  moveCommitments(meetingId, keys)
}
