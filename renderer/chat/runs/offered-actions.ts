import type { AgentRun } from '../../../src/shared/contract/bot-chat.ts'
import type { RunAction } from './run-actions.ts'

/** Whether the user needs the card of a run to take something back or to adopt it, now or when the agent is done. */
export function needsCard(run: AgentRun): boolean {
  const { undo, redo, adopt } = offeredActions(run)
  return undo || redo || adopt || (run.state === 'running' && run.workspace !== undefined)
}

/** Whether what a run has made is only in its private copy of the folder. */
export function isOnlyInCopy({ copy }: AgentRun): boolean {
  return copy !== undefined && !copy.adopted
}

/** What the user can do with the changes of a run. */
export function offeredActions(run: AgentRun): Record<'view' | RunAction, boolean> {
  const { workspace, snapshotId, changes = [], copy, undone, noUndo, canRedo, state } = run
  const isInCopy = isOnlyInCopy(run)
  const hasEnded = state !== 'running' && changes.length > 0
  const isKnown = workspace !== undefined && snapshotId !== undefined && changes.length > 0 && !undone
  return {
    view: isKnown && !copy?.missing,
    undo: isKnown && hasEnded && !noUndo && !isInCopy,
    redo: canRedo === true && hasEnded,
    adopt: isInCopy && hasEnded && !copy?.missing,
  }
}
