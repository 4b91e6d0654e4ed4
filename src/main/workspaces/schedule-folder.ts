import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import type { Workspace } from '../../shared/contract/workspaces.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { assignScheduleFolder } from '../tasks/schedules/schedule-folder.ts'
import { ensureDefaultWorkspace, folderExists, getWorkspace, taskWorkspace } from './workspaces.ts'

const WORKSPACE_GONE = {
  en: 'That workspace is gone — pick another for this task.',
  zh: '那个工作区已经不在了，给这个任务换一个吧。',
}
const FOLDER_GONE = { en: "That folder isn't there any more.", zh: '那个文件夹已经不在了。' }

/**
 * Returns where agents carry out a scheduled task: in the workspace that the user has chosen, or in a folder of the task's own,
 * which is made if necessary. If the folder is gone, throws an error that the user may read.
 */
export function folderOfSchedule({ id, workspaceId }: Schedule): Workspace {
  if (!workspaceId) {
    const { path } = ensureDefaultWorkspace()
    return taskWorkspace(assignScheduleFolder(id, (name) => existsSync(join(path, name))))
  }
  const workspace = getWorkspace(workspaceId)
  if (!workspace) throw new ErrorForUser(WORKSPACE_GONE)
  if (!folderExists(workspace.path)) throw new ErrorForUser(FOLDER_GONE)
  return workspace
}
