// Lets an agent work in a folder of the user so that its changes can be seen and undone. Only one agent at a time may change
// a folder: otherwise nobody could tell who has changed what.

import { type AgentId, agentDisplayName } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { errMsg } from '../../../shared/text.ts'
import { unlessCancelled } from '../../assistant/turn.ts'
import { conversation } from '../../chat/conversation.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { diffSnapshot, takeSnapshot } from '../../workspaces/snapshots.ts'
import { acquireWorkspaceLock } from '../../workspaces/workspace-lock.ts'
import { recordWorkspaceRun } from '../../workspaces/workspaces.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { quietly } from '../quietly.ts'
import { FolderProblem } from './leg-failure.ts'

interface Work {
  agent: AgentId
  workspace: Workspace
  /** The card of the run. Without it, the changes can't be undone. */
  run?: AgentRun
  /** The folder is a private copy, in which nobody else works. */
  isCopy?: boolean
  /** An earlier run that this one mends. An undo of it takes back both. */
  mends?: AgentRun
}

export async function workInFolder<Result>(
  turn: AgentTurn,
  { agent, workspace, run, isCopy = false, mends }: Work,
  work: () => Promise<Result>,
): Promise<Result> {
  const mayWrite = workspace.level !== 'read'
  const release = mayWrite && !isCopy ? await lockFolder(turn, workspace) : () => {}
  let changed = 0
  try {
    // What the user has changed since the first run must not pass for the work of the second.
    if (mends) await recordMended(mends.id, workspace, (await cardOf(mends.id))?.endedAt)
    const snapshot = mayWrite && run ? await snapshotFor(turn, run.id, agent, workspace) : null
    try {
      return await work()
    } finally {
      if (snapshot && run) changed = await recordChanges(run.id, snapshot, workspace)
      if (mends) await recordMended(mends.id, workspace)
    }
  } finally {
    release()
    quietly(() => recordWorkspaceRun(workspace.id, { agent, changed }))
  }
}

/** Waits until no other agent works in the folder. */
export async function lockFolder(turn: AgentTurn, { id, name }: Workspace): Promise<() => void> {
  const waiting = acquireWorkspaceLock(id, () =>
    turn.setStatus(
      turn.say({
        en: `Waiting for another teammate to finish in "${name}"…`,
        zh: `等另一位队友在「${name}」里做完…`,
      }),
    ),
  )
  try {
    return await unlessCancelled(waiting, turn.signal)
  } catch (error) {
    void waiting.then((release) => release())
    throw error
  } finally {
    turn.setStatus('')
  }
}

/** Returns the id of the snapshot from before the run. Throws if there is none, since the user could lose files then. */
async function snapshotFor(
  turn: AgentTurn,
  id: string,
  agent: AgentId,
  workspace: Workspace,
): Promise<string> {
  // A second agent may have taken over the task of the first. An undo then takes back what both have changed.
  const earlier = (await cardOf(id))?.snapshotId
  if (earlier) return earlier
  turn.setStatus(
    turn.say({
      en: `Taking a snapshot of "${workspace.name}"…`,
      zh: `正在给「${workspace.name}」拍快照…`,
    }),
  )
  try {
    const snapshot = await takeSnapshot(workspace, await undoableSnapshots(workspace.id))
    await updateRun(id, { snapshotId: snapshot.id, noUndo: snapshot.partial })
    // If Ombrel ends in the next moment, the changes can still be undone.
    await (await conversation()).store().catch(() => {})
    return snapshot.id
  } catch (error) {
    console.warn(`[bot] no snapshot of "${workspace.name}": ${errMsg(error)}`)
    const name = agentDisplayName(agent)
    throw new FolderProblem({
      en: `I couldn't keep a copy of "${workspace.name}" to undo changes with (is the disk full?), so ${name} hasn't touched it.`,
      zh: `「${workspace.name}」没能拍快照（磁盘满了？），改动就没法撤销，所以没让 ${name} 动它。`,
    })
  } finally {
    turn.setStatus('')
  }
}

/** Returns the ids of the snapshots with which the cards in the chat can still be undone, or an undo taken back. */
export async function undoableSnapshots(workspaceId: string): Promise<Set<string>> {
  const { rows } = await conversation()
  const ids = rows.flatMap(({ run }) => {
    const isNeeded = run?.workspace?.id === workspaceId && !run.noUndo && (!run.undone || run.canRedo)
    return isNeeded ? [run.snapshotId, run.copy?.adoptingSince].filter((id) => id !== undefined) : []
  })
  return new Set(ids)
}

async function recordMended(runId: string, workspace: Workspace, endedAt?: number): Promise<void> {
  const snapshotId = (await cardOf(runId))?.snapshotId
  if (snapshotId) await recordChanges(runId, snapshotId, workspace, endedAt)
}

/** Shows on the card what the run has changed, and returns the number of files. `endedAt` is for a run that ended a while ago. */
async function recordChanges(
  runId: string,
  snapshotId: string,
  workspace: Workspace,
  endedAt?: number,
): Promise<number> {
  try {
    const { changes, count, truncated } = await diffSnapshot(workspace, snapshotId, endedAt)
    await updateRun(runId, { changes, changesTruncated: truncated })
    return count
  } catch (error) {
    console.warn(`[bot] nobody knows what the run has changed in "${workspace.name}": ${errMsg(error)}`)
    return 0
  }
}
