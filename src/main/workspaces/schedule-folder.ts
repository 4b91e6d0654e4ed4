// Where agents carry out scheduled tasks. If the user has chosen no workspace for a task, it gets a folder of its own in the default one.

import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import type { Workspace } from '../../shared/contract/workspaces.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { changeSchedule, readSchedules } from '../tasks/schedules/schedule-store.ts'
import { NO_SUCH_TASK } from '../tasks/schedules/schedules.ts'
import { ensureDefaultWorkspace, folderExists, getWorkspace } from './workspaces.ts'

const WORKSPACE_GONE = {
  en: 'That workspace is gone — pick another for this task.',
  zh: '那个工作区已经不在了，给这个任务换一个吧。',
}
const FOLDER_GONE = { en: "That folder isn't there any more.", zh: '那个文件夹已经不在了。' }

/** Makes the task's own folder if necessary. If the one that the user has chosen is gone, throws an error that they may read. */
export function folderOfSchedule({ id, workspaceId }: Pick<Schedule, 'id' | 'workspaceId'>): Workspace {
  if (!workspaceId) return ownFolder(id)
  const workspace = getWorkspace(workspaceId)
  if (!workspace) throw new ErrorForUser(WORKSPACE_GONE)
  if (!folderExists(workspace.path)) throw new ErrorForUser(FOLDER_GONE)
  return workspace
}

/** Returns where an agent has worked, or null if the user has removed the workspace. */
export function workspaceOfRun({ id, folder }: { id: string; folder?: string }): Workspace | null {
  const workspace = getWorkspace(id)
  return workspace && folder ? folderInside(workspace, folder) : workspace
}

/** Agents may do there what they may do in the default workspace. */
function ownFolder(id: string): Workspace {
  const standard = ensureDefaultWorkspace()
  const own = folderInside(standard, nameOfOwnFolder(id, standard.path))
  mkdirSync(own.path, { recursive: true })
  return own
}

function folderInside(workspace: Workspace, name: string): Workspace {
  const folder = folderName(name) || 'task'
  return { ...workspace, name: `${workspace.name}/${folder}`, path: join(workspace.path, folder), folder }
}

/**
 * The name is made of the title when it is first needed, and stays the same when the title changes. A folder that exists already belongs
 * to somebody else.
 */
function nameOfOwnFolder(id: string, parent: string): string {
  const schedules = readSchedules()
  const schedule = schedules.find((other) => other.id === id)
  if (!schedule) throw new ErrorForUser(NO_SUCH_TASK)
  if (schedule.folder) return schedule.folder

  const taken = new Set(schedules.map(({ folder }) => folder?.toLowerCase()))
  // Coding agents read the name, so it must not come from a mail.
  const title = (!schedule.quotesMail && folderName(schedule.title)) || 'task'
  let folder = title
  const isTaken = () => taken.has(folder.toLowerCase()) || existsSync(join(parent, folder))
  for (let copy = 2; isTaken(); copy++) folder = folderName(title, ` ${copy}`)
  changeSchedule(id, (task) => ({ ...task, folder }))
  return folder
}

const LONGEST_NAME = 60

/** Empty when no character of the title can be used. `suffix` is never cut off. */
function folderName(title: string, suffix = ''): string {
  const name = inOneLine(title.normalize('NFC').replace(/[/\\:\u0000-\u001f]/g, ' ')).replace(/^[. ]+/, '')
  return excerpt(name, 0, LONGEST_NAME - suffix.length).trim() + suffix
}
