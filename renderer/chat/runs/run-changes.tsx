// The files that an agent has changed, with what the user can do about it.

import { Suspense, useState } from 'react'
import type { AgentRun } from '../../../src/shared/contract/bot-chat.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { lateScreen } from '../../app/late-screen.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { ConfirmQuestion } from '../../ui/confirm-row.tsx'
import { offeredActions } from './offered-actions.ts'
import { changeFolder, type RunAction } from './run-actions.ts'
import { changedPaths, namedFiles, RUN_TEXTS } from './run-texts.ts'

/**
 * The dialog is loaded through a dynamic import, apart from the card. The `Suspense` around it has
 * no fallback, so nothing takes its place while it loads and the buttons stay as they are.
 */
const ChangesDialog = lateScreen(async () => (await import('./changes-dialog.tsx')).ChangesDialog)

interface RunChangesProps {
  run: AgentRun
  language: InterfaceLanguage
}

/**
 * While the agent works, changes can at most be viewed. After that, a run whose changes are only
 * in a copy offers to adopt them, and undoing is offered only once they are in the folder itself.
 */
export function RunChanges({ run, language }: RunChangesProps) {
  const { id, task, changes = [], changesTruncated = false, undone, noUndo, workspace } = run
  const [isViewing, setViewing] = useState(false)
  const texts = RUN_TEXTS[language]
  // Worked out anew on each render, so the buttons follow the run as the core updates it.
  const offered = offeredActions(run)
  return (
    <div className="flex flex-col gap-2">
      <p className="wrap-anywhere text-muted">
        <span className="text-ink">{texts.changed(changes.length, changesTruncated)}</span>{' '}
        {changedPaths(changes, language)}
      </p>
      <div className="flex flex-wrap items-center gap-1.5">
        {offered.view && (
          <Button size="sm" onClick={() => setViewing(true)}>
            {texts.viewChanges}
          </Button>
        )}
        {offered.adopt && <FolderAction action="adopt" run={run} language={language} />}
        {offered.undo && <FolderAction action="undo" run={run} language={language} />}
        {undone && <span className="text-muted">{texts.undone}</span>}
        {noUndo && !undone && <span className="text-muted">{texts.noUndo}</span>}
        {offered.redo && <FolderAction action="redo" run={run} language={language} />}
        {workspace && (
          <Button
            size="sm"
            variant="quiet"
            onClick={() => void ombrel.workspaces.reveal(workspace.id, workspace.folder).catch(() => {})}
          >
            {texts.showFolder}
          </Button>
        )}
      </div>
      <Suspense>
        {isViewing && (
          <ChangesDialog runId={id} title={task} language={language} onClose={() => setViewing(false)} />
        )}
      </Suspense>
    </div>
  )
}

/** The button for an action. If files have changed since the run, a question takes its place. */
function FolderAction({ action, run, language }: RunChangesProps & { action: RunAction }) {
  // Covers the first attempt only. The forced one is awaited by the question itself.
  const [isRunning, setRunning] = useState(false)
  // Null shows the button, an array the question. An empty array would show the question too,
  // since it is truthy.
  const [files, setFiles] = useState<string[] | null>(null)
  const { undoRound, actions } = RUN_TEXTS[language]
  const texts = actions[action]
  // If the run belongs to a round, the label says that undoing takes back all of it. The request
  // still names only this run.
  const label = action === 'undo' && run.roundRuns?.length ? undoRound : texts.label

  // The first attempt is never forced. For `done` and `failed`, `changeFolder` has already shown a
  // toast, so only the third outcome, an object with the changed files, needs something here. A
  // failed request comes back as `failed` instead of being thrown, so the button doesn't stay
  // busy.
  async function begin() {
    setRunning(true)
    const outcome = await changeFolder(action, run.id, false, language)
    setRunning(false)
    if (typeof outcome === 'object') setFiles(outcome.asks)
  }

  if (!files) {
    return (
      <Button size="sm" busy={isRunning} onClick={() => void begin()}>
        {isRunning ? texts.running : label}
      </Button>
    )
  }
  // Confirming repeats the same action with force. The question is told true only for `done`, and
  // closing it brings the button back. The full width puts it on a line of its own among the
  // buttons.
  return (
    <div className="w-full">
      <ConfirmQuestion
        ask={label}
        consequence={texts.asks(namedFiles(files, language))}
        confirm={texts.anyway}
        keep={texts.keep}
        running={texts.running}
        onConfirm={async () => (await changeFolder(action, run.id, true, language)) === 'done'}
        onClose={() => setFiles(null)}
      />
    </div>
  )
}
