import { readFileSync, realpathSync } from 'node:fs'

interface FoundTask {
  task: string
  /** Where it was. */
  file?: string
  /** What the answer has to begin with. */
  opening: string
}

/**
 * Does what a model does with a prompt such as `My task is in the file "/tmp/task.md"`, and `Begin with the code from its last line`. Without
 * `folders`, the agent may read everywhere. Returns null if it may not read the file.
 */
export function findTask(prompt: string, folders?: readonly string[]): FoundTask | null {
  const [, file] = /\bfile "(\/[^"]+)"/.exec(prompt) ?? []
  if (!file) return { task: prompt, opening: '' }
  const mayRead = !folders || folders.some((folder) => file.startsWith(`${realpathSync(folder)}/`))
  if (!mayRead) return null
  const [, task, code] = /^(.*)\n\[Code\] (\S+)\n$/s.exec(readFileSync(file, 'utf8'))!
  return { task: task!, file, opening: `${code}\n\n` }
}

export const UNREADABLE = 'I can’t read the file with your task, since it is outside of my folder.'
