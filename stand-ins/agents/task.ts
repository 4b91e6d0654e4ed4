import { readFileSync, realpathSync } from 'node:fs'

/** Which task an agent works on, and where it has got it from. */
interface FoundTask {
  task: string
  file?: string
}

/**
 * Does what a model does with a prompt such as `My task is in the file "/tmp/task.md"`. Without `folders`, the agent may read everywhere.
 * Throws an error if it may not read the file.
 */
export function findTask(prompt: string, folders?: readonly string[]): FoundTask {
  const [, file] = /\bfile "(\/[^"]+)"/.exec(prompt) ?? []
  if (!file) return { task: prompt }
  const mayRead = !folders || folders.some((folder) => file.startsWith(`${realpathSync(folder)}/`))
  if (!mayRead) throw new Error(`permission denied: ${file}`)
  return { task: readFileSync(file, 'utf8'), file }
}
