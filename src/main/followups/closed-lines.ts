// The lists in the summary of a meeting stay as they were written. This says which of their lines are no longer open.

import { itemKey } from '../../shared/meetings/action-key.ts'
import { getActionPicks, listOpenActions } from '../tasks/action-items.ts'
import { nudgeKey } from '../tasks/commitment-nudges.ts'
import { readLedger } from './ledger.ts'

/**
 * Returns a function that tells whether a line of this meeting was ticked, directly or through its to-do, or is settled as an open
 * loop.
 */
export function closedLinesOf(meetingId: string): (line: string) => boolean {
  const { checked, todos } = getActionPicks(meetingId)
  const settled = settledKeys()
  return (line) => {
    const key = itemKey(line)
    return Boolean(checked[key] || todos[key]?.done || settled.has(nudgeKey({ meetingId, key })))
  }
}

/** Returns the same as `listOpenActions`, without what is settled as an open loop. */
export async function listUnansweredActions(
  ...limits: Parameters<typeof listOpenActions>
): ReturnType<typeof listOpenActions> {
  const open = await listOpenActions(...limits)
  const settled = settledKeys()
  return open.filter((action) => !settled.has(nudgeKey(action)))
}

/** The action items that the user has answered when Ombrel reminded them, or that were done according to a later meeting. */
function settledKeys(): Set<string> {
  const keys = readLedger().loops.flatMap(({ status, links: { meetingId = '', actionKey } = {} }) =>
    actionKey && (status === 'done' || status === 'dropped') ? nudgeKey({ meetingId, key: actionKey }) : [],
  )
  return new Set(keys)
}
