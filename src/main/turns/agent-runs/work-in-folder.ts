// Lets an agent work in a folder of the user so that its changes can be seen and undone. Only one agent at a time may change
// a folder: otherwise nobody could tell who has changed what.

import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { errMsg } from '../../../shared/text.ts'
import { unlessCancelled } from '../../assistant/turn.ts'
import { conversation } from '../../chat/conversation.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { isCopy } from '../../workspaces/private-copies.ts'
import { diffSnapshot, takeSnapshot } from '../../workspaces/snapshots.ts'
import { acquireWorkspaceLock } from '../../workspaces/workspace-lock.ts'
import { recordWorkspaceRun } from '../../workspaces/workspaces.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { quietly } from '../quietly.ts'

interface Work {
  agent: AgentId
  workspace: Workspace
  /** The card of the run. Without it, the changes can't be undone. */
  run?: AgentRun
  /** An earlier run that this one mends. An undo of it takes back both. */
  mends?: AgentRun
}

export async function workInFolder<Result>(
  turn: AgentTurn,
  { agent, workspace, run, mends }: Work,
  work: () => Promise<Result>,
): Promise<Result> {
  const mayWrite = workspace.level !== 'read'
  // Nobody else works in a private copy.
  const release = mayWrite && !isCopy(workspace.path) ? await lockFolder(turn, workspace) : () => {}
  let changed = 0
  try {
    // What the user has changed since the first run must not pass for the work of the second.
    if (mends) await recordMended(mends.id, workspace, (await cardOf(mends.id))?.endedAt)
    const snapshot = mayWrite && run ? await snapshotFor(turn, run.id, workspace) : null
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

/** Returns the id of the snapshot from before the run. Without one, the agent works nevertheless, and its card says that this can't be undone. */
async function snapshotFor(turn: AgentTurn, id: string, workspace: Workspace): Promise<string | null> {
  // A second agent may have taken over the task of the first. An undo then takes back what both have changed.
  const earlier = await cardOf(id)
  if (earlier?.snapshotId || earlier?.noUndo) return earlier.snapshotId ?? null
  turn.setStatus(
    turn.say({
      en: `Taking a snapshot of "${workspace.name}"…`,
      zh: `正在给「${workspace.name}」拍快照…`,
    }),
  )
  try {
    const snapshot = await takeSnapshot(workspace, await neededSnapshots(workspace.id))
    await updateRun(id, { snapshotId: snapshot.id, noUndo: snapshot.partial })
    // If Ombrel ends in the next moment, the changes can still be undone.
    await (await conversation()).store().catch(() => {})
    return snapshot.id
  } catch (error) {
    console.warn(`[bot] no snapshot of "${workspace.name}": ${errMsg(error)}`)
    // Nothing of what an agent does in a private copy could be adopted.
    if (isCopy(workspace.path)) throw error
    await updateRun(id, { noUndo: true })
    return null
  } finally {
    turn.setStatus('')
  }
}

/** Returns the ids of the snapshots with which the cards in the chat can still be undone or adopted, or an undo taken back. */
async function neededSnapshots(workspaceId: string): Promise<Set<string>> {
  const { rows } = await conversation()
  const ids = rows.flatMap(({ run }) => {
    if (run?.workspace?.id !== workspaceId) return []
    const canBeAdopted = run.copy && !run.copy.adopted && !run.copy.missing
    const isNeeded = canBeAdopted || (!run.noUndo && (!run.undone || run.canRedo))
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
