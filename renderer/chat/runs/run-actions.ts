// Undoes what an agent has changed, brings it back, adopts what it has changed in a copy, and gives its task to an agent again. The core
// shows the result on the card.

import { AGENT_PROFILES, type AgentId } from '../../../src/shared/agent-profiles.ts'
import type { AgentRun } from '../../../src/shared/contract/bot-chat.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { runErrorText } from '../../../src/shared/run-errors.ts'
import { ipcReason } from '../../app/error-text.ts'
import { showActionToast, showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { useWorkspaces } from '../../workspaces/known-workspaces.ts'
import { send } from '../composer/send-draft.ts'
import { namedFiles, RUN_TEXTS } from './run-texts.ts'

/** What has become of the action. With "asks", nothing was done yet, since files have changed since the run. */
export type Outcome = 'done' | 'failed' | { asks: string[] }

export type RunAction = 'undo' | 'redo' | 'adopt'

const REQUESTS = {
  undo: ombrel.workspaces.undoRun,
  redo: ombrel.workspaces.redoRun,
  adopt: ombrel.workspaces.adoptRun,
}

/** With `isForced`, files that have changed since the run are overwritten too. */
export async function changeFolder(
  action: RunAction,
  runId: string,
  isForced: boolean,
  language: InterfaceLanguage,
): Promise<Outcome> {
  const { someFailed, nothingAdopted, actions } = RUN_TEXTS[language]
  const texts = actions[action]
  try {
    const answer = await REQUESTS[action](runId, isForced)
    if ('needsConfirm' in answer) return { asks: answer.changedSince }
    if ('inTheWay' in answer && answer.inTheWay) {
      showActionToast(nothingAdopted(namedFiles(answer.inTheWay, language)), 'error')
      return 'failed'
    }
    const { failed } = answer
    const done = 'applied' in answer ? answer.applied : answer.restored
    if (failed > 0) showActionToast(texts.done(done) + someFailed(failed), 'warning')
    else showActionToast(texts.done(done))
    return 'done'
  } catch (error) {
    const reason = runErrorText(ipcReason(error), language)
    if (reason) showActionToast(reason, 'error')
    else showFailure(error, texts.failed)
    return 'failed'
  }
}

/**
 * Gives the task of a run to an agent again, in the folder that the card names. If that one is gone, the agent works in the one that
 * the chat uses now.
 */
export function askAgain({ task, workspace, askedAt }: AgentRun, agent: AgentId): Promise<void> {
  const { workspaces } = useWorkspaces.getState()
  const isThere = workspaces?.some(({ id, missing }) => id === workspace?.id && !missing)
  const place = workspace && !isThere ? {} : { workspaceId: workspace?.id }
  // The mode says that the agent does it now, whatever the task says of times and routines.
  const choice = { ...place, mode: 'agent', agentId: agent } as const
  return send({ text: `@${AGENT_PROFILES[agent].mention} ${task}` }, { ...choice, repeats: askedAt })
}
