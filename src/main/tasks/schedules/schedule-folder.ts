import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { taskFolderName } from './folder-name.ts'
import { changeSchedule, readSchedules } from './schedule-store.ts'
import { NO_SUCH_TASK } from './schedules.ts'

/**
 * Returns the name of the folder in which a task works when the user has chosen none. The name is made of the title
 * when it is first needed, and stays the same when the title changes. A folder that `exists` belongs to somebody else.
 */
export function assignScheduleFolder(id: string, exists: (folder: string) => boolean): string {
  const schedules = readSchedules()
  const schedule = schedules.find((other) => other.id === id)
  if (!schedule) throw new ErrorForUser(NO_SUCH_TASK)
  if (schedule.folder) return schedule.folder

  const taken = new Set(schedules.map(({ folder }) => folder?.toLowerCase()))
  // Coding agents read the name, so it must not come from a mail.
  const title = (!schedule.quotesMail && taskFolderName(schedule.title)) || 'task'
  let folder = title
  const isTaken = () => taken.has(folder.toLowerCase()) || exists(folder)
  for (let copy = 2; isTaken(); copy++) folder = taskFolderName(title, ` ${copy}`)
  changeSchedule(id, (task) => ({ ...task, folder }))
  return folder
}
