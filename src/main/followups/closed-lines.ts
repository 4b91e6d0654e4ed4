// The lists in the summary of a meeting stay as they were written. This says which of their lines are no longer open.

import { itemKey } from '../../shared/meetings/action-key.ts'
import { getActionPicks, listOpenActions } from '../tasks/action-items.ts'
import { readLedger } from './ledger.ts'

/**
 * Returns a function that tells whether a line of this meeting was ticked, directly or through its to-do, or answered
 * when Ombrel reminded the user of it.
 */
export function closedLinesOf(meetingId: string): (line: string) => boolean {
  const { checked, todos } = getActionPicks(meetingId)
  const answered = readLedger().loops.filter(
    ({ status, links }) => links?.meetingId === meetingId && (status === 'done' || status === 'dropped'),
  )
  const closed = new Set(answered.map(({ links }) => links!.actionKey))
  return (line) => {
    const key = itemKey(line)
    return Boolean(checked[key] || todos[key]?.done || closed.has(key))
  }
}

/** Returns the same as `listOpenActions`, without what the user has answered when Ombrel reminded them of it. */
export async function listUnansweredActions(
  ...limits: Parameters<typeof listOpenActions>
): ReturnType<typeof listOpenActions> {
  const open = await listOpenActions(...limits)
  return open.filter(({ meetingId, text }) => !closedLinesOf(meetingId)(text))
}
