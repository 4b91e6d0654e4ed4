/*
 * Answers a page's requests about workspaces, the folders that agents work in, and about the
 * changes that a run made there. Most handlers read the arguments and pass them on. Changing the
 * level of a workspace or removing it must first get past `refuseWhileAtWork`, so that neither
 * happens in the middle of a run.
 */
import { desktop } from '../../../platform/desktop.ts'
import type { WorkspaceRequests } from '../../../shared/contract/workspaces.ts'
import { textIn } from '../../../shared/interface-language.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { adoptRun } from '../../turns/agent-runs/adopt-run.ts'
import { redoRunChanges, runDiffForRun, undoRunChanges } from '../../turns/agent-runs/undo-run.ts'
import { getMainWindow } from '../../windows/main-window.ts'
import { workspaceOfRun } from '../../workspaces/schedule-folder.ts'
import { refuseWhileAtWork } from '../../workspaces/workspace-lock.ts'
import {
  createWorkspace,
  getWorkspace,
  listWorkspaces,
  removeWorkspace,
  setCurrentWorkspace,
  updateWorkspace,
} from '../../workspaces/workspaces.ts'
import type { HandlersOf } from './handlers.ts'

export const workspaceHandlers: HandlersOf<WorkspaceRequests> = {
  'workspaces:list': listWorkspaces,
  'workspaces:create': (input) => {
    const { path, name, level } = record(input)
    return createWorkspace({ path: text(path), name, level })
  },
  'workspaces:update': async (id, patch) => {
    const { name, level } = record(patch)
    // Only a level that really changes has to wait for the work to end. A new name, or a patch
    // that repeats the current level, goes through during a run.
    if (level !== undefined && level !== getWorkspace(text(id))?.level) await refuseWhileAtWork(text(id))
    return updateWorkspace(text(id), { name, level })
  },
  'workspaces:remove': async (id) => {
    // Must be awaited before the removal: a refusal rejects here, and the workspace stays.
    await refuseWhileAtWork(text(id))
    removeWorkspace(text(id))
  },
  'workspaces:setCurrent': (id) => setCurrentWorkspace(text(id) || null),
  'workspaces:pickFolder': async () => {
    // Closing the dialog without a choice gives an empty list, and the default turns that into
    // null. Of several folders, only the first would count.
    const [folder = null] = await desktop.dialogs.openFiles({
      ...textIn(resolveUiLanguage(), {
        en: { title: 'Choose a folder for your teammates to work in', button: 'Use this folder' },
        zh: { title: '选择队友工作的文件夹', button: '使用这个文件夹' },
      }),
      folders: true,
      mayCreateFolder: true,
      parent: getMainWindow(),
    })
    return folder
  },
  'workspaces:reveal': (id, folder) => {
    // The folder is found through the run, and the path shown is that of the workspace, not the
    // text that the page sent. If no workspace belongs to the run, nothing opens.
    const workspace = workspaceOfRun({ id: text(id), folder: text(folder) })
    if (workspace) desktop.open.reveal(workspace.path)
  },
  'workspaces:undoRun': (id, isForced) => undoRunChanges(text(id), flag(isForced)),
  'workspaces:redoRun': (id, isForced) => redoRunChanges(text(id), flag(isForced)),
  'workspaces:runDiff': (id) => runDiffForRun(text(id)),
  'workspaces:adoptRun': (id, isForced) => adoptRun(text(id), flag(isForced)),
}
