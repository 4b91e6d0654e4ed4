// Undoes what an agent has changed, and adopts what it has changed in a copy. The core shows the result on the card.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { runErrorText } from '../../../src/shared/run-errors.ts'
import { ipcReason } from '../../app/error-text.ts'
import { showActionToast, showFailure, showUndoToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { RUN_TEXTS } from './run-texts.ts'

/** What has become of the action. With "asks", nothing was done yet, since files have changed since the run. */
export type Outcome = 'done' | 'failed' | { asks: string[] }

export type RunAction = 'undo' | 'adopt'

const request = {
  async undo(id: string, isForced: boolean) {
    const answer = await ombrel.workspaces.undoRun(id, isForced)
    return 'needsConfirm' in answer ? answer : { done: answer.restored, failed: answer.failed }
  },
  async adopt(id: string, isForced: boolean) {
    const answer = await ombrel.workspaces.adoptRun(id, isForced)
    return 'needsConfirm' in answer ? answer : { done: answer.applied, failed: answer.failed }
  },
}

/** With `isForced`, files that have changed since the run are overwritten too. */
export async function changeFolder(
  action: RunAction,
  runId: string,
  isForced: boolean,
  language: InterfaceLanguage,
): Promise<Outcome> {
  const texts = RUN_TEXTS[language]
  try {
    const answer = await request[action](runId, isForced)
    if ('needsConfirm' in answer) return { asks: answer.changedSince }
    const { done, failed } = answer
    const told = action === 'undo' ? texts.restored(done) : texts.applied(done)
    const [text, tone] = failed > 0 ? ([told + texts.someFailed(failed), 'warning'] as const) : [told]
    // The user may have worked on the same files while the agent did. Such changes are undone too, so that can be taken back.
    const takeBack = { undo: () => ombrel.workspaces.redoRun(runId), refused: texts.notTakenBack, language }
    if (action === 'undo' && done > 0) showUndoToast(text, takeBack, tone)
    else showActionToast(text, tone)
    return 'done'
  } catch (error) {
    const reason = runErrorText(ipcReason(error), language)
    if (reason) showActionToast(reason, 'error')
    else showFailure(error, action === 'undo' ? texts.notUndone : texts.notAdopted)
    return 'failed'
  }
}
