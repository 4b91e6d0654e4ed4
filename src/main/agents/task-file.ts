// Antigravity and Cursor Agent take a task only as an argument, and all users of the computer can see the arguments of running programs.
// So the task, with its memories and parts of the chat, lies in a private file while they work, and the argument only says where.

import { randomUUID } from 'node:crypto'
import { realpathSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'

/** One folder for all tasks, since an agent may remember each folder that it was given, or ask whether to trust it. */
const folder = () => dataPath('cache', 'agent-tasks')

/** Returns the path of the new file, without links: an agent may compare it with the folders in which it may read. */
export function writeTaskFile(task: string): string {
  const path = join(folder(), `${randomUUID()}.md`)
  writeFileAtomicSync(path, task)
  return realpathSync.native(path)
}

/** What an agent gets as its task. */
export function taskInFile(path: string): string {
  return `My task for you is in the file "${path}". Read it to its end, which is permitted in every mode, and do what it says, as if it stood here. Don't mention this file in your answer: I don't know it.`
}

export function deleteTaskFile(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch (error) {
    console.warn('[agents] a task is left over:', error)
  }
}

/** Deletes what a crash has left. Only for the start, when no agent is at work. */
export function deleteLeftTasks(): void {
  deleteTaskFile(folder())
}
