// Antigravity and Cursor Agent take a task only as an argument, and all users of the computer can see the arguments of running programs.
// So the task, with its memories and parts of the chat, lies in a private file while they work, and the argument only says where.
// An agent that may not read there answers just that, and nothing marks such an answer as an error. So the file ends with a code, which the
// answer has to bring back.

import { randomUUID } from 'node:crypto'
import { realpathSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'

/** One folder for all tasks, since an agent may remember each folder that it was given, or ask whether to trust it. */
const folder = () => dataPath('cache', 'agent-tasks')

export interface TaskFile {
  /** Without links: an agent may compare it with the folders in which it may read. */
  path: string
  code: string
}

export function writeTaskFile(task: string): TaskFile {
  const path = join(folder(), `${randomUUID()}.md`)
  const code = randomUUID().slice(0, 8)
  writeFileAtomicSync(path, `${task}\n\n[Code] ${code}\n`)
  return { path: realpathSync.native(path), code }
}

/** What an agent gets as its task. */
export function taskInFile(path: string): string {
  return `My task for you is in the file "${path}". Read it to its end, which is permitted in every mode, and do what it says, as if it stood here. Begin your final message with the code from its last line: without it, I don't get the message. Apart from that, mention neither the code nor the file, which I don't know.`
}

/** Returns an answer without the code of the task, or null if the code isn't there. */
export function answerToTask(answer: string, { code }: TaskFile): string | null {
  if (!answer.includes(code)) return null
  // Agents may emphasise the code, or the whole line that they have copied.
  const marks = '([*_`"]{0,3})'
  return answer.replace(new RegExp(`${marks}(?:\\[?Code\\]?:? ?)?${marks}${code}\\2\\1`, 'gi'), '').trim()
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
